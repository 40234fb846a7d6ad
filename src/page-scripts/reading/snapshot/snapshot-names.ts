/*
 * Finds the name by which an element is told, trying sources in a fixed order and taking the first
 * that isn't empty. Names given for screen readers come first, then labels, then what the element
 * is or shows. For fields with a weak name or none, the page around them is searched for a text
 * that stands to their left.
 */
import { namedBy, styleOf } from '../../seeing/seen-element.ts';
import { shownText, squash } from './snapshot-text.ts';

/**
 * Roles whose aria-label, aria-labelledby and title are heeded even if the element can't be
 * operated.
 */
const LABELLED = new Set(
  'navigation region form dialog alertdialog img group radiogroup main complementary banner contentinfo search table grid figure tablist tabpanel toolbar menu menubar tree treegrid list listbox'.split(
    ' ',
  ),
);
/**
 * Roles that may take their name from the text within. A paragraph isn't among them, so its text
 * stays content.
 */
const NAMED_BY_CONTENT = new Set(
  'button link heading option tab menuitem menuitemcheckbox menuitemradio cell columnheader rowheader checkbox radio switch treeitem tooltip gridcell'.split(
    ' ',
  ),
);

export const isNamedByContent = (role: string | null) => role !== null && NAMED_BY_CONTENT.has(role);

export interface NameSource {
  readonly role: string | null;
  readonly isInteractive: boolean;
  /** The text that the element shows. */
  readonly visible?: string;
  /** Its text for screen readers. */
  readonly whisper?: string;
}

export function nameOf(element: Element, source: NameSource): string {
  const { role, isInteractive, visible = '', whisper = '' } = source;
  const attribute = (name: string) => squash(element.getAttribute(name));
  const isAuthored = isInteractive || (role !== null && LABELLED.has(role));
  const byContent = isNamedByContent(role);
  // Several elements can be referred to; their texts are joined in the order given. If all are
  // empty, aria-label is tried.
  const labelled =
    isAuthored && (namedBy(element, 'aria-labelledby').map(shownText).join(' ').trim() || attribute('aria-label'));
  if (labelled) return labelled;
  const label = labelText(element);
  if (label) return label;
  const isPicture = /^(?:img|area)$/.test(element.localName) || (element as Partial<HTMLInputElement>).type === 'image';
  if (isPicture && attribute('alt')) return attribute('alt');
  // Only null passes on to the general sources. An empty string from ownName ends the search, as
  // for a fieldset with an empty legend. Text for screen readers comes last, after title and
  // placeholder.
  return (
    ownName(element) ??
    ((byContent && visible) ||
      (isAuthored && attribute('title')) ||
      attribute('placeholder') ||
      (byContent && whisper) ||
      '')
  );
}

/** Of elements that are named in a way of their own; null: like all others. */
function ownName(element: Element): string | null {
  const child = (name: string) => Array.from(element.children).find(({ localName }) => localName === name);
  switch (element.localName) {
    case 'input': {
      const { type, value } = element as HTMLInputElement;
      if (!/^(?:button|submit|reset)$/.test(type)) return null;
      // Browsers draw words of their own on these two when they have no value; a plain button
      // stays empty.
      return squash(value) || (type === 'submit' ? 'Submit' : type === 'reset' ? 'Reset' : '');
    }
    case 'fieldset':
      return child('legend') ? shownText(child('legend')) : null;
    case 'table':
      return child('caption') ? shownText(child('caption')) : null;
    case 'svg': {
      const title = element.querySelector('title');
      return title && squash(title.textContent);
    }
    default:
      return null;
  }
}

export const labelText = (element: Element) =>
  squash(Array.from((element as Partial<HTMLInputElement>).labels ?? [], shownText).join(' '));

/** Only the placeholder tells what the field is for. */
export function isWeakName(element: Element, name: string): boolean {
  // Equality alone isn't enough, since a label may say the same as the placeholder.
  return (
    name !== '' &&
    name === squash(element.getAttribute('placeholder')) &&
    !element.hasAttribute('aria-labelledby') &&
    !element.getAttribute('aria-label') &&
    !element.getAttribute('title') &&
    !labelText(element)
  );
}

const CAPTION_LEVELS = 6;
const MOST_CAPTIONS = 2000;
const ROW_PX = 20;
const OVERLAP_PX = 5;

/** The text left of a field that has no label. */
export function captionOf(field: Element): string {
  const { left, top } = field.getBoundingClientRect();
  let around = field.parentElement;
  // Goes outwards from the parent, so a caption in the nearest block wins over one further out.
  for (let level = 0; around && level < CAPTION_LEVELS; level += 1) {
    const candidates = around.getElementsByTagName('*');
    // Blocks further out hold at least as many elements, so going on would be no cheaper.
    if (candidates.length > MOST_CAPTIONS) return '';
    let caption = '';
    let farthest = -Infinity;
    for (const candidate of candidates) {
      // Only elements without child elements count, so a wrapper's whole text isn't taken for a
      // caption.
      if (candidate.firstElementChild || /^(?:input|select|textarea|button)$/.test(candidate.localName)) continue;
      const box = candidate.getBoundingClientRect();
      // For a field at left 200 and top 100, a candidate must end at 205 or before, and start
      // above 120 and below 80.
      if (box.width === 0 || box.right > left + OVERLAP_PX || Math.abs(box.top - top) >= ROW_PX) continue;
      // The text that ends farthest right is nearest to the field; at a tie the first one stays.
      // Style is read last, only for boxes that would win.
      if (box.right <= farthest || styleOf(candidate).display === 'none') continue;
      const text = shownText(candidate);
      if (text.length < 2 || text.length >= 40) continue;
      caption = text;
      farthest = box.right;
    }
    if (caption) return caption;
    around = around.parentElement;
  }
  return '';
}
