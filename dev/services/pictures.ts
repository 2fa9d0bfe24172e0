// Small drawings that stand for what a camera last saw.

/** A child's room with a window and a cot, as an address that the pages' security policy lets through. */
export function roomPicture(colors: { wall: string; floor: string; blanket: string; night?: boolean }): string {
  const { wall, floor, blanket, night = true } = colors;
  const sky = night ? '#1d2b4f' : '#9fd3f5';
  const light = night ? '#f6efc9' : '#ffd95e';
  const bars = [60, 68, 76, 84, 92, 100].map((x) => `<path d="M${x} 46v26"/>`).join('');
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="320" height="180" viewBox="0 0 160 90">
<rect width="160" height="90" fill="${wall}"/><rect y="68" width="160" height="22" fill="${floor}"/>
<rect x="16" y="12" width="28" height="28" rx="2" fill="${sky}" stroke="#fff" stroke-width="2"/>
<circle cx="34" cy="21" r="5" fill="${light}"/><path d="M30 12v28M16 26h28" stroke="#fff"/>
<path d="M56 60q24-12 48 0v10h-48z" fill="${blanket}"/><circle cx="64" cy="56" r="5" fill="#f3c9a8"/>
<g stroke="#b98a5a" stroke-width="2" fill="none">${bars}<path d="M54 46h52M54 72h52M54 42v36M106 42v36"/></g>
<circle cx="128" cy="62" r="6" fill="#a9744f"/><circle cx="128" cy="52" r="4.5" fill="#a9744f"/>
<circle cx="124.500" cy="48.500" r="1.800" fill="#a9744f"/><circle cx="131.500" cy="48.500" r="1.800" fill="#a9744f"/>
</svg>`;
  return `data:image/svg+xml;base64,${Buffer.from(svg).toString('base64')}`;
}
