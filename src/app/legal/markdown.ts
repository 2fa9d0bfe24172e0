// The little Markdown of the legal texts. What a text brings of HTML is shown as text.

const ESCAPES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' };

export const escapeLegalHtml = (text: string): string => text.replace(/[&<>"']/g, (sign) => ESCAPES[sign] ?? sign);

const renderLink = (_link: string, label: string, target: string): string =>
  /^(https?:\/\/|mailto:)/i.test(target)
    ? `<a href="${target}" target="_blank" rel="noopener noreferrer" class="external">${label}</a>`
    : label;

/** Takes escaped text. */
export const renderInlineMarkdown = (text: string): string =>
  text
    .replace(/\[([^[\]]+)\]\(([^)\s]+)\)/g, renderLink)
    .replace(/\*\*([^*]+)\*\*/g, '<strong>$1</strong>')
    .replace(/\*([^*]+)\*/g, '<em>$1</em>');

const render = (text: string): string => renderInlineMarkdown(escapeLegalHtml(text));

export function renderLegalMarkdown(markdown?: string | null): string {
  const pieces: string[] = [];
  let items: string[] = [];
  const closeList = () => {
    if (items.length) pieces.push(`<ul>${items.map((item) => `<li>${item}</li>`).join('')}</ul>`);
    items = [];
  };
  const blocks = (markdown ?? '').replaceAll('\r\n', '\n').split(/\n\s*\n/);
  for (const block of blocks.map((text) => text.trim()).filter(Boolean)) {
    const lines = block.split('\n');
    if (lines.every((line) => line.startsWith('- '))) {
      items.push(...lines.map((line) => render(line.slice(2).trim())));
      continue;
    }
    closeList();
    const [, marks, heading] = /^(#{1,3})\s(.*)$/s.exec(block) ?? [];
    if (marks)
      pieces.push(`<h${marks.length}>${render((heading ?? '').replaceAll('\n', ' ').trim())}</h${marks.length}>`);
    else pieces.push(`<p>${render(lines.join(' '))}</p>`);
  }
  closeList();
  return pieces.join('\n');
}
