import { markedElements } from '../forms/marks.ts';
import { styleOf } from '../seeing/seen-element.ts';
import { lookAnew } from './page-sight.ts';

/** Field, link or button. */
export type ElementKind = 'f' | 'l' | 'b';

const ROLES = new Map([
  ...kinds('l', 'link tab menuitem menuitemcheckbox menuitemradio'),
  ...kinds('b', 'button switch option checkbox radio treeitem gridcell'),
]);
const FIELD_ROLES = new Map(kinds('f', 'textbox combobox searchbox slider spinbutton listbox'));

const OWN_CONTROLS = 'a[href], button, input, select, textarea, [role="button"], [role="link"], [role="checkbox"]';

function kinds(kind: ElementKind, roles: string): [string, ElementKind][] {
  return roles.split(' ').map((role) => [role, kind]);
}

/** What a person does with an element, if it says so itself. */
export function kindOf(element: Element): ElementKind | null {
  const role = element.getAttribute('role');
  const byRole = role && ROLES.get(role);
  // In a table the links and buttons within a cell are what is pressed.
  if (byRole && !(role === 'gridcell' && element.querySelector(OWN_CONTROLS))) return byRole;
  switch (element.localName) {
    case 'a': {
      const address = element.getAttribute('href')?.trim();
      if (address !== undefined) return /^(?:#!?$|javascript:)/i.test(address) ? 'b' : 'l';
      break;
    }
    case 'button':
    case 'summary':
      return 'b';
    case 'input':
      return /^(?:submit|button|reset|image)$/i.test((element as HTMLInputElement).type) ? 'b' : 'f';
    case 'select':
    case 'textarea':
      return 'f';
  }
  if (isEditable(element) && !isEditable(element.parentElement)) return 'f';
  return (role && FIELD_ROLES.get(role)) || null;
}

export const isEditable = (element: Element | null) =>
  (element as Partial<HTMLElement> | null)?.isContentEditable === true;

const PLAIN_TAGS =
  'a div span li img td th i em b strong p svg article section dt dd figure picture h1 h2 h3 h4 h5 h6 tr label'.split(
    ' ',
  );
const PLAIN = new Set(PLAIN_TAGS);

/** Roles of what may be pressed as well as not: a letter in its list. */
const SAYS_NOTHING = /^(?:|none|presentation|listitem|article|group)$/;

const hasPointer = (element: Element) => styleOf(element).cursor === 'pointer';

/**
 * Whether an element looks like something to press, though it doesn't say so. Where only the page's listeners can tell,
 * it is marked "?" for the main process, which asks the browser and writes "y" or "n".
 */
export function isPlainClickable(element: Element): boolean {
  if (!PLAIN.has(element.localName) || !SAYS_NOTHING.test(element.getAttribute('role') ?? '')) return false;
  const hasHand = hasPointer(element);
  // Without an address a link has no hand over it, whatever it does; nor have some lists that sites draw themselves.
  if (!hasHand && element.localName !== 'a' && !isReachedByTab(element)) return false;
  const parent = element.parentElement;
  if (parent && parent !== element.ownerDocument.body && hasPointer(parent)) return false;
  if (element.localName === 'label' && isForField(element as HTMLLabelElement)) return false;
  const mark = element.getAttribute('data-pcand');
  if (mark === 'y' || element.hasAttribute('onclick') || (hasHand && isReachedByTab(element))) return true;
  const around = hasHand ? listeningFor(element) : [];
  for (const asked of mark === null ? [element, ...around] : [])
    if (!asked.hasAttribute('data-pcand')) asked.setAttribute('data-pcand', '?');
  return mark === 'n' && around.some((each) => each.getAttribute('data-pcand') === 'y');
}

const MANY = 4;
const LISTENING_LEVELS = 6;

/** What may hear the clicks of many alike, such as the days of a calendar. The whole page's own root hears all. */
function listeningFor(element: Element): readonly Element[] {
  const { body } = element.ownerDocument;
  const around: Element[] = [];
  if ((element.parentElement?.childElementCount ?? 0) < MANY) return around;
  for (let at = element.parentElement; at && at !== body && at.parentElement !== body; at = at.parentElement)
    if (around.push(at) === LISTENING_LEVELS) break;
  return around;
}

const isForField = (label: HTMLLabelElement) => !!label.control || !!label.querySelector('input, select, textarea');

const isReachedByTab = (element: Element) => element.hasAttribute('tabindex') && (element as HTMLElement).tabIndex >= 0;

const PRESSABLE = 'a[href], button, summary, [role="button"], [role="link"], [aria-hidden="true"]';

/**
 * Marks what looks like something to press and doesn't say so, and counts what only its listeners can tell. Asked before
 * a page is read, it saves reading it twice.
 */
export function markPlainClickables(): number {
  lookAnew();
  for (const element of markedElements(PLAIN_TAGS.join()))
    if (!element.closest(PRESSABLE) && element.checkVisibility()) isPlainClickable(element);
  return Array.from(markedElements('[data-pcand="?"]')).length;
}
