import { cleanText, renderedText, shortText } from '../seeing/clean-text.ts';
import { parentOf, styleOf } from '../seeing/seen-element.ts';
import { titleOf } from './element-names.ts';
import { isVisible } from './shown-elements.ts';

const REACH = 12;
const NAME_CHARS = 40;
/** Their head or first column may stay while the rest scrolls. */
const TABLE_PARTS = 'thead, tr, th, td';

/** The window that something belongs to which lies over the page: a banner for cookies, an offer. */
export function windowOver(cover: Element): Element | null {
  const dialog = cover.closest('dialog, [role="dialog"], [role="alertdialog"], [aria-modal="true"]');
  if (dialog) return dialog;
  const { body } = cover.ownerDocument;
  let at: Element | null = cover;
  for (let level = 0; at && at !== body && level < REACH; level += 1) {
    if (/^(?:fixed|sticky)$/.test(styleOf(at).position))
      return at.matches(TABLE_PARTS) || at.closest('header, [role="banner"]') ? null : at;
    at = parentOf(at);
  }
  return null;
}

export const windowName = (window: Element) => shortText(titleOf(window) || renderedText(window), NAME_CHARS);

const CLOSE = /^(?:✕|×|x|закрыть|close)$/i;
/** By these the person agrees to nothing. */
const DECLINE = new Set(
  [
    'отклонить|отказаться|decline|reject|reject all|только необходимые|only necessary|necessary only',
    'нет, спасибо|нет спасибо|no, thanks|no thanks|не сейчас|позже|not now|later|скрыть|dismiss',
  ].flatMap((names) => names.split('|')),
);

/** The button that closes a window and agrees to least. */
export function leastConsent(window: Element): { readonly element: Element; readonly name: string } | null {
  const buttons = window.querySelectorAll(
    'button, [role="button"], a[href], input[type="button"], input[type="submit"]',
  );
  const harmless = Array.from(buttons, (element) => ({ element, name: writtenOn(element) })).filter(
    ({ element, name }) => (CLOSE.test(name) || DECLINE.has(name.toLowerCase())) && isVisible(element),
  );
  return harmless.find(({ name }) => CLOSE.test(name)) ?? harmless[0] ?? null;
}

const writtenOn = (element: Element) =>
  cleanText(element.getAttribute('aria-label')) ||
  renderedText(element) ||
  cleanText((element as Partial<HTMLInputElement>).value) ||
  cleanText(element.getAttribute('title'));
