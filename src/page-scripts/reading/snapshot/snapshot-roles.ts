/*
 * Decides which role an element is told with and whether a person can operate it. A role written
 * on the element wins if it is known; otherwise the tag, the input type and a few attributes
 * decide. The two answers are separate: an element without a role can still be interactive through
 * its tag, its tabindex or its cursor.
 */
import { isEditable } from '../element-kinds.ts';

const words = (text: string) => new Set(text.split(' '));

/**
 * A written role outside this set is ignored, and the element falls back to what its tag gives.
 */
const KNOWN = words(
  [
    'alert alertdialog application article banner blockquote button caption cell checkbox code columnheader combobox',
    'complementary contentinfo definition deletion dialog directory document emphasis feed figure form generic grid',
    'gridcell group heading img insertion link list listbox listitem log main marquee math menu menubar menuitem',
    'menuitemcheckbox menuitemradio meter navigation note option paragraph progressbar radio radiogroup region row',
    'rowgroup rowheader scrollbar search searchbox separator slider spinbutton status strong subscript superscript',
    'switch tab table tablist tabpanel term textbox time timer toolbar tooltip tree treegrid treeitem',
  ].join(' '),
);
const INTERACTIVE = words(
  'button link checkbox radio tab menuitem menuitemcheckbox menuitemradio option switch textbox combobox searchbox slider spinbutton treeitem listbox gridcell',
);

/**
 * Turns the tables round for lookup by tag: `list: 'ul ol menu dl'` becomes ul → list, ol → list
 * and so on.
 */
const rolesByTag = (roles: Readonly<Record<string, string>>) =>
  new Map(Object.entries(roles).flatMap(([role, tags]) => tags.split(' ').map((tag) => [tag, role] as const)));

const ROLE_OF_TAG = rolesByTag({
  button: 'button summary',
  navigation: 'nav',
  main: 'main',
  complementary: 'aside',
  article: 'article',
  list: 'ul ol menu dl',
  listitem: 'li',
  table: 'table',
  rowgroup: 'thead tbody tfoot',
  row: 'tr',
  cell: 'td',
  columnheader: 'th',
  dialog: 'dialog',
  group: 'details fieldset',
  paragraph: 'p',
  separator: 'hr',
  progressbar: 'progress',
  meter: 'meter',
  blockquote: 'blockquote',
  textbox: 'textarea',
  option: 'option',
  heading: 'h1 h2 h3 h4 h5 h6',
  term: 'dt',
  definition: 'dd',
  figure: 'figure',
  legend: 'legend',
  caption: 'caption',
});
/**
 * Types missing here, such as email or password, end up as textbox or combobox in ownRole.
 */
const ROLE_OF_INPUT = rolesByTag({
  button: 'button submit reset image file color',
  checkbox: 'checkbox',
  radio: 'radio',
  slider: 'range',
  spinbutton: 'number',
  searchbox: 'search',
});

/** The whole of a text that can be edited in place. */
export const isEditor = (element: Element) => element.hasAttribute('contenteditable') && isEditable(element);

export function roleOf(element: Element): string | null {
  // Only the first word counts: for "foo button" the unknown "foo" leads to the tag's own role,
  // not to button.
  const [written = ''] = (element.getAttribute('role') ?? '').trim().toLowerCase().split(/\s+/);
  // This must come before the tag is asked, or a table used for layout would be told as a table.
  if (written === 'presentation' || written === 'none') return null;
  return KNOWN.has(written) ? written : ownRole(element);
}

function ownRole(element: Element): string | null {
  const isNamed = () => element.hasAttribute('aria-label') || element.hasAttribute('aria-labelledby');
  switch (element.localName) {
    case 'a':
    case 'area':
      return element.hasAttribute('href') ? 'link' : null;
    case 'input': {
      const { type } = element as HTMLInputElement;
      if (type === 'hidden') return null;
      // An input with a list of suggestions is a combobox, but only if its type has no role above.
      return ROLE_OF_INPUT.get(type) ?? (element.hasAttribute('list') ? 'combobox' : 'textbox');
    }
    case 'select': {
      const { multiple, size } = element as HTMLSelectElement;
      // Such a select shows its options as an open list instead of folding them away.
      return multiple || size > 1 ? 'listbox' : 'combobox';
    }
    case 'img':
      // An empty alt marks a picture as decoration; a missing one doesn't, so that picture is
      // still told.
      return element.getAttribute('alt') === '' ? null : 'img';
    case 'svg':
      return element.querySelector('title') ? 'img' : null;
    case 'header':
    case 'footer':
      // Only the header and footer of the page itself are landmarks, not those of an article or a
      // section.
      if (element.closest('article, aside, main, nav, section')) return null;
      return element.localName === 'header' ? 'banner' : 'contentinfo';
    case 'section':
      return isNamed() ? 'region' : null;
    case 'form':
      return isNamed() ? 'form' : null;
  }
  // The editor is asked first, so an editable paragraph is a textbox and not a paragraph.
  return isEditor(element) ? 'textbox' : (ROLE_OF_TAG.get(element.localName) ?? null);
}

/** `cursor`, `parentCursor`: only the outermost element of what can be pressed counts. */
export function isInteractive(
  element: Element,
  role: string | null,
  cursor: string,
  parentCursor: string | null,
): boolean {
  if (role && INTERACTIVE.has(role)) return true;
  // Also catches fields whose role was taken away with `presentation`.
  if (/^(?:input|select|textarea|button|summary)$/.test(element.localName)) return true;
  if (isEditor(element)) return true;
  const tabIndex = element.getAttribute('tabindex');
  // A negative tabindex only allows focus by script, so it doesn't count.
  if (tabIndex !== null && Number(tabIndex) >= 0) return true;
  // The cursor is inherited: in a card with a pointer cursor every plain child has it too, and
  // without the look at the parent each would count as a control.
  return cursor === 'pointer' && parentCursor !== 'pointer';
}
