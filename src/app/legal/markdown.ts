// The little Markdown of the legal texts. What a text brings of HTML is shown as text.
import { escapeHtml } from '../../shared/escape-html';

/** Nothing but https leaves the app: any other address is there to be read and copied. */
function renderLink(_link: string, label: string, target: string): string {
  if (/^https:\/\//i.test(target))
    return `<a href="${target}" target="_blank" rel="noopener noreferrer" class="external">${label}</a>`;
  const address = /^(http:\/\/|mailto:)/i.test(target) ? target.replace(/^mailto:/i, '') : '';
  return label.includes(address) ? label : `${label} (${address})`;
}

/** Those in a link's own address stay as they are. */
const MAIL_ADDRESSES = /[\w.+-]+@[\w-]+(\.[\w-]+)+(?![^<]*>)/g;

/** Takes escaped text. */
export const renderInlineMarkdown = (text: string): string =>
  text
    .replace(/\[([^[\]]+)\]\(([^)\s]+)\)/g, renderLink)
    .replace(MAIL_ADDRESSES, '<bdi class="mail-address">$&</bdi>')
    .replace(/\*\*([^*]+)\*\*/g, '<strong>$1</strong>')
    .replace(/\*([^*]+)\*/g, '<em>$1</em>');

const render = (text: string): string => renderInlineMarkdown(escapeHtml(text));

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
