/*
 * Finds the words that tell a person what a control is for: its label, its group, the heading
 * above and the texts nearby. Markup made for the purpose is mostly tried first, then the text
 * that stands before the element inside ever wider boxes. `textsBefore` yields the nearest text
 * first, and several functions depend on that order. Limits on levels and on text length keep
 * distant or long passages from being taken for names; where nothing fits, the answer is an empty
 * string.
 */
import { cutText } from '../../shared/cut-text.ts';
import { cleanText, renderedText } from '../seeing/clean-text.ts';
import { namedBy, styleOf } from '../seeing/seen-element.ts';
import { ancestorsOf, surroundingsOf, textsAfter, textsBefore } from './texts-around.ts';

const BUTTONS = 'button, [role="button"]';

/**
 * The first source that is not empty wins, from the field's own label down to its `name`
 * attribute, which is meant for the site and not for people.
 */
export function labelOf(element: Element): string {
  const surroundings = surroundingsOf(element, 6);
  return (
    ownLabel(element) ||
    element.getAttribute('aria-label') ||
    textOfNamed(element, 'aria-labelledby') ||
    (surroundings && captionBefore(element, surroundings)) ||
    cleanText(element.getAttribute('placeholder')) ||
    cleanText((element as Partial<HTMLInputElement>).name)
  );
}

/** What a button or link says, or else is called. */
export function controlName(element: Element, maxChars: number): string {
  const { type = '', value = '' } = element as Partial<HTMLInputElement>;
  const isField = element.matches('input, select, textarea, [role="switch"], [role="checkbox"], [role="radio"]');
  const isButton = element.localName === 'input' && /^(?:submit|button|reset)$/.test(type);
  // The text of a select would be all its options run together, so it is passed over in favour of
  // the attributes and the label.
  const name =
    (isButton ? value : element.localName !== 'select' && renderedText(element)) ||
    element.getAttribute('aria-label') ||
    element.getAttribute('title') ||
    (isField ? labelOf(element) : textOfNamed(element, 'aria-labelledby'));
  return cutText(cleanText(name), maxChars);
}

/** Of a choice, its group. */
export const fieldName = (field: Element) =>
  (field as Partial<HTMLInputElement>).type === 'radio' ? sectionOf(field) || labelOf(field) : labelOf(field);

/** Where the label stands around its field, the field's own text is no part of it. */
function ownLabel(element: Element): string {
  const label = (element as Partial<HTMLInputElement>).labels?.[0];
  if (!label) return '';
  const text = renderedText(label);
  // Removes the first occurrence alone, so a label that repeats the field's text keeps the rest.
  return label.contains(element) ? cleanText(text.replace(renderedText(element), '')) : text;
}

export const textOfNamed = (element: Element, attribute: string) =>
  cleanText(namedBy(element, attribute).map(renderedText).join(' '));

function captionBefore(element: Element, box: Element): string {
  for (const { text } of textsBefore(element, box)) if (text.length < 80) return text;
  return '';
}

/** What a group of choices or buttons is called. */
export function sectionOf(element: Element): string {
  const { type = '' } = element as Partial<HTMLInputElement>;
  // Radios are counted with radios and checkboxes with checkboxes; a box becomes the group once it
  // holds two of the kind.
  const peers =
    element.localName === 'input' && /^(?:radio|checkbox)$/.test(type)
      ? `input[type="${type}"]`
      : `${BUTTONS}, [role="radio"], [role="checkbox"], [role="switch"]`;
  for (const group of ancestorsOf(element, 6)) {
    if (group.querySelectorAll(peers).length < 2) continue;
    const legend = group.querySelector('legend');
    if (legend) return renderedText(legend);
    const first = group.firstElementChild;
    // A group without a caption gives an empty string, not the label of the one choice;
    // `fieldName` falls back to that label itself.
    return first ? captionBefore(first, group.parentElement?.parentElement ?? group) || ownCaption(first, group) : '';
  }
  return labelOf(element);
}

/** Where a group alone has its caption in a box that is further out. */
function ownCaption(first: Element, group: Element): string {
  const count = (box: Element) => box.querySelectorAll('input, select, textarea').length;
  for (const box of ancestorsOf(group, 6)) {
    // A box with more fields than the group also serves others. With three radios in the group and
    // five fields in the box, a caption found there might belong to the other two.
    if (count(box) > count(group)) break;
    const caption = captionBefore(first, box);
    if (caption) return caption;
  }
  return '';
}

/** What the row of a switch begins with, or what stands behind the switch. */
export function rowNameOf(element: Element): string {
  for (const row of ancestorsOf(element, 6)) {
    // The last text before the switch is the farthest one, and so the start of the row.
    const name = Array.from(textsBefore(element, row)).at(-1) ?? textsAfter(element, row).next().value;
    if (name) return cutText(name.text, 80);
  }
  return '';
}

/** One of several small buttons side by side, of which a person chooses. */
export function isOptionLike(element: Element): boolean {
  if (!element.matches(BUTTONS) || element.closest('[role="toolbar"], [role="menubar"], [role="menu"]')) return false;
  // A button that opens a menu or dialog is no option. A missing attribute counts as `false`, and
  // a listbox is let through.
  if (!/^(?:false|listbox)$/.test(element.getAttribute('aria-haspopup') ?? 'false')) return false;
  const { length } = renderedText(element);
  const { parentElement: parent } = element;
  return (
    length > 0 &&
    length <= 24 &&
    [parent, parent?.parentElement].some((box) => !!box && box.querySelectorAll(BUTTONS).length >= 3)
  );
}

/**
 * Measured on first use and kept for later calls. With 16 pixels, a text counts as a heading from
 * about 18.4 pixels on.
 */
let baseFontPixels: number | undefined;

/** The heading above an element, by its looks. */
export function headingAbove(element: Element): string {
  const surroundings = surroundingsOf(element, 8);
  if (!surroundings) return '';
  baseFontPixels ??= Number.parseFloat(document.body ? styleOf(document.body).fontSize : '') || 16;
  for (const { text, parent } of textsBefore(element, surroundings)) {
    if (text.length > 60 || parent.closest(`${BUTTONS}, a, [role="link"], [role="menuitem"]`)) continue;
    if (parent.closest('[role="heading"], legend') || /^h[1-6]$/.test(parent.localName)) return text;
    // Computed weights are numbers, so `bold` arrives here as 700.
    const { fontWeight, fontSize } = styleOf(parent);
    if (Number(fontWeight) >= 600 || Number.parseFloat(fontSize) >= 1.15 * baseFontPixels) return text;
  }
  return '';
}

/** What stands around an element: up to three texts before it, the farthest first, and one behind. */
export function contextOf(element: Element): { before: string[]; after: string } {
  const before: string[] = [];
  let after = '';
  let level = 0;
  for (const box of ancestorsOf(element, 6)) {
    level += 1;
    if (!after && level <= 3) after = firstTexts(textsAfter(element, box), 1)[0] ?? '';
    // Each wider box yields the inner texts again, hence the check for duplicates. If the first
    // box gives A and B and the next A, B and C, just C is added, and the result reads C, B, A.
    for (const text of firstTexts(textsBefore(element, box), 3))
      if (before.length < 3 && !before.includes(text)) before.push(text);
    if (before.length === 3) break;
  }
  return { before: before.reverse(), after };
}

function firstTexts(texts: Iterable<{ readonly text: string }>, count: number): string[] {
  const found: string[] = [];
  for (const { text } of texts) {
    // A long text is skipped without using up the count.
    if (text.length > 80) continue;
    found.push(text);
    if (found.length === count) break;
  }
  return found;
}
