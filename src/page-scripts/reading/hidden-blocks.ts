/*
 * Pairs hidden parts of a page with the control that would open them, and words that pair for the
 * reading commands. A hidden root goes through toggleOf, which tries a closed details, then
 * aria-controls, then a button standing before the root; names, notes and grouping all build on
 * its answer. The lookups under it are wrapped in keptWhileStill, and whyHidden calls lookAnew
 * before it asks them. When no control is found the toggle is null, and the texts say so.
 */
import { groupBy } from '../../shared/group-by.ts';
import { cleanText, shortText } from '../seeing/clean-text.ts';
import { kindOf } from './element-kinds.ts';
import { firstHeading, labelOf, nameOf, shownText } from './element-names.ts';
import { refOf } from './element-numbers.ts';
import { isLink } from './page-links.ts';
import type { PageScan, ScannedElement } from './page-scan.ts';
import { keptWhileStill, lookAnew } from './page-sight.ts';
import { firstLabel, hiddenRootOf, isDrawnOtherwise, isRendered, isVisible } from './shown-elements.ts';

const NAME_CHARS = 40;
/** So many things, or one link, make a closed block worth telling. */
const WORTH_TELLING = 3;

/** The control that opens a hidden element. */
export const toggleOf = keptWhileStill((root: Element) => summaryOf(root) ?? controlOf(root) ?? buttonBefore(root));

function summaryOf(root: Element): Element | null {
  // The search starts at the root itself and takes the nearest closed details. Only a direct child
  // counts as its summary; without one the next way of finding a toggle is tried.
  const details = root.closest('details:not([open])');
  return Array.from(details?.children ?? []).find((child) => child.localName === 'summary') ?? null;
}

function controlOf(root: Element): Element | null {
  const { body } = root.ownerDocument;
  // Ids hold within one document or shadow tree, so controls are sought in the tree that the root
  // belongs to.
  const controls = controlsIn(root.getRootNode());
  if (controls.size === 0) return null;
  // The control may name a wrapper and not the root itself, so the ids of the ancestors below body
  // are tried too, the nearest first.
  for (let at: Element | null = root; at && at !== body; at = at.parentElement) {
    const control = at.id && controls.get(at.id);
    if (control && isVisible(control)) return control;
  }
  return null;
}

/** By the id of what they open. */
const controlsIn = keptWhileStill((tree) => {
  // One aria-controls may list several ids. The first control in tree order keeps an id that
  // others name as well.
  const controls = new Map<string, Element>();
  for (const control of (tree as Document | ShadowRoot | Element).querySelectorAll('[aria-controls]'))
    for (const id of control.getAttribute('aria-controls')?.split(/\s+/) ?? [])
      if (!controls.has(id)) controls.set(id, control);
  return controls;
});

function buttonBefore(root: Element): Element | null {
  const { body } = root.ownerDocument;
  let around = root.parentElement;
  // Only the parent and the grandparent are searched. Within one level an opener that says so wins
  // over a nearer plain button, but a plain button in the parent wins over a speaking one in the
  // grandparent.
  for (let level = 0; around && level < 2; level += 1) {
    const { speaking, all } = openersIn(around);
    const opener = lastBefore(root, speaking) ?? lastBefore(root, all);
    if (opener) return opener;
    if (around === body) break;
    around = around.parentElement;
  }
  return null;
}

const SPEAKING = '[aria-expanded="false"], [aria-haspopup]';

/** What may open something, in the order of the page; `speaking`: it says so. */
const openersIn = keptWhileStill((around) => {
  const openers = `${SPEAKING}, summary, button, [role="button"], input[type="checkbox"]`;
  const all = Array.from((around as Element).querySelectorAll(openers)).filter(
    (opener) => !isSubmit(opener) && isUsable(opener),
  );
  // Filtering keeps the page order, which the binary search in lastBefore needs.
  return { all, speaking: all.filter((opener) => opener.matches(SPEAKING)) };
});

function lastBefore(root: Element, openers: readonly Element[]): Element | undefined {
  // Finds how many openers precede the root. With five openers of which three precede it, start
  // and end go 0–5, 3–5, 3–4, 3–3, so the last one before it is at index 2.
  let start = 0;
  let end = openers.length;
  while (start < end) {
    const middle = (start + end) >> 1;
    if (root.compareDocumentPosition(openers[middle]!) & Node.DOCUMENT_POSITION_PRECEDING) start = middle + 1;
    else end = middle;
  }
  let last = start - 1;
  // An ancestor also counts as preceding, but a button around the root does not open it. At index
  // -1 the lookup gives undefined and the loop ends.
  while (openers[last]?.contains(root)) last -= 1;
  return openers[last];
}

const isSubmit = (element: Element) => {
  // A button without a type attribute is of type submit by default, so the type alone would also
  // drop plain buttons outside a form.
  const { type, form } = element as Partial<HTMLButtonElement>;
  return type === 'submit' && !!form;
};

function isUsable(opener: Element): boolean {
  if (opener.localName !== 'input') return isVisible(opener);
  const label = firstLabel(opener);
  return isRendered(opener) || (!!label && isRendered(label));
}

/** What a person presses of a toggle: a page may hide the box itself and draw the label around it. */
export function pressable(toggle: Element): Element {
  return isRendered(toggle) || isDrawnOtherwise(toggle) ? toggle : (firstLabel(toggle) ?? toggle);
}

export function toggleRef(toggle: Element): string {
  const element = pressable(toggle);
  return refOf(element, kindOf(element) === 'l' ? 'l' : 'b');
}

const NAMED_AROUND =
  'nav, [role="navigation"], [role="menubar"], [role="menu"], [role="tablist"], aside, section, table, details, [aria-labelledby], [aria-label]';
const CAPTIONS = 'caption, th, h1, h2, h3, h4, h5, h6, [role="heading"], summary, legend';

/** What a hidden block is called. */
export function blockName(root: Element): string {
  const toggle = toggleOf(root);
  // The surroundings of the toggle come before the heading inside and before the toggle's own
  // name: a button «Больше» in a nav labelled «Разделы» gives «Разделы».
  const name = labelOf(root) || (toggle && nameAround(toggle)) || firstHeading(root) || (toggle && nameOf(toggle));
  return shortText(name || 'блок', NAME_CHARS);
}

function nameAround(toggle: Element): string {
  const around = toggle.closest(NAMED_AROUND);
  if (!around) return '';
  const label = labelOf(around);
  if (label) return label;
  const caption = around.querySelector(CAPTIONS);
  const text = caption ? shownText(caption) : '';
  // A caption that holds the toggle would repeat its words: «Фильтры Показать» with the button
  // «Показать» becomes «Фильтры».
  return caption?.contains(toggle) ? cleanText(text.replace(shownText(toggle), '')) : text;
}

export function hiddenNote(root: Element): string {
  const toggle = toggleOf(root);
  return `скрыто в «${blockName(root)}» ${toggle ? `→ ${toggleRef(toggle)}` : '(кнопки раскрытия нет)'}`;
}

/** Hidden things that one control opens. */
export interface ClosedBlock {
  readonly root: Element;
  readonly toggle: Element | null;
  readonly elements: readonly ScannedElement[];
  readonly links: number;
  readonly isWorthTelling: boolean;
}

export function closedBlocks(scan: PageScan): ClosedBlock[] {
  const hidden = scan.elements.flatMap((entry) =>
    entry.context.hidden ? [{ entry, root: entry.context.hidden }] : [],
  );
  // Several hidden roots with one toggle make one block, shown by the root met first. A root
  // without a toggle is its own key and stays a block by itself.
  return Array.from(groupBy(hidden, ({ root }) => toggleOf(root) ?? root).values(), (group) => {
    const root = group[0]!.root;
    const toggle = toggleOf(root);
    const elements = group.map(({ entry }) => entry);
    const links = elements.filter(isLink).length;
    return {
      root,
      toggle,
      elements,
      links,
      isWorthTelling: !!toggle && (links > 0 || elements.length >= WORTH_TELLING),
    };
  });
}

/** What hides an element, and what would open it. */
export function whyHidden({ selector }: { readonly selector: string }): string {
  lookAnew();
  const element = document.querySelector(selector);
  if (!element) return `нет ${selector}`;
  const root = hiddenRootOf(element);
  if (!root) return 'виден';
  const toggle = toggleOf(root);
  // Gives «#menu» for a root with an id, otherwise the tag and its first class, such as
  // «div.menu».
  const place = root.id ? `#${root.id}` : `${root.localName}.${root.classList.item(0) ?? ''}`;
  const control = toggle
    ? `${toggle.id ? `#${toggle.id}` : toggle.tagName.toUpperCase()} «${nameOf(toggle, true)}»`
    : 'нет';
  return `скрыт корень: ${place} · кнопка: ${control}`;
}
