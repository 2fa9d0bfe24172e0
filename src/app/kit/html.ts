import { escapeHtml } from '../../shared/escape-html';
import { textDirection } from '../i18n';

const RIGHT_TO_LEFT = /[\p{Script=Hebrew}\p{Script=Arabic}]/u;

/** One that is English in every language keeps its full stop at its end. */
function lineHtml(line: string): string {
  const html = escapeHtml(line);
  return textDirection.value === 'rtl' && !RIGHT_TO_LEFT.test(line) ? `<bdi>${html}</bdi>` : html;
}

/** A text for the kit's dialogs, toasts and sheets, which take HTML. Of it only the catalogue's line breaks stay. */
export const dialogHtml = (text: string): string => text.split('<br/>').map(lineHtml).join('<br/>');
