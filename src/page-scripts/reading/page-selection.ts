import { cleanText, shortText } from '../seeing/clean-text.ts';
import { isSecretField } from '../seeing/secret-fields.ts';
import { secretsIn } from '../seeing/secret-mask.ts';
import { shownText } from './element-names.ts';
import { peekRef } from './element-numbers.ts';

const QUOTE_CHARS = 120;
const AROUND_CHARS = 50;

/** What the person has selected, and the element around it. */
export function pageSelection(): { readonly text: string; readonly around: Element | null } {
  const active = document.activeElement;
  const field = active && /^(?:input|textarea)$/.test(active.localName) ? (active as HTMLInputElement) : null;
  // Null in fields whose text can't be selected.
  const [start, end] = [field?.selectionStart ?? 0, field?.selectionEnd ?? 0];
  if (field && end > start)
    return isSecretField(field)
      ? { text: '', around: null }
      : { text: cleanText(field.value.slice(start, end)), around: field };
  const selection = getSelection();
  if (!selection || selection.isCollapsed || holdsSecret(selection)) return { text: '', around: null };
  const common = selection.getRangeAt(0).commonAncestorContainer;
  return {
    text: cleanText(selection.toString()),
    around: common.nodeType === Node.ELEMENT_NODE ? (common as Element) : common.parentElement,
  };
}

/** Its text has nothing of fields, but of what is edited in place and of codes that the page draws. */
function holdsSecret(selection: Selection): boolean {
  return secretsIn(document).some(
    (secret) => !/^(?:input|textarea|select)$/.test(secret.localName) && selection.containsNode(secret, true),
  );
}

/** The line that tells of it, if there is one. */
export function selectionLine(): string[] {
  const { text, around } = pageSelection();
  if (!text) return [];
  const length = text.length > QUOTE_CHARS ? ` (${text.length} симв.)` : '';
  const ref = around && peekRef(around);
  const context = around && !ref ? shortText(shownText(around), AROUND_CHARS) : '';
  const place = ref ? ` · в [${ref}]` : context && context !== text ? ` · в «${context}»` : '';
  return [`выделено на странице: «${shortText(text, QUOTE_CHARS)}»${length}${place}`];
}
