/*
 * Turns marked elements into plain records that can leave the page: what a field is, what it
 * holds, and which words stand around it. `describeFields` picks the elements and `describe`
 * builds one record for each, taking the wording from the helpers in field-surroundings. Place,
 * visibility and surroundings are read from the host, while value, type and attributes come from
 * the element itself.
 */
import { isClearField } from '../../cursor/choreography/field-kinds.ts';
import { cutText } from '../../shared/cut-text.ts';
import type { FieldDescription } from '../commands/form-commands.ts';
import { cleanText, renderedText } from '../seeing/clean-text.ts';
import { isSecretField } from '../seeing/secret-fields.ts';
import {
  contextOf,
  headingAbove,
  isOptionLike,
  labelOf,
  rowNameOf,
  sectionOf,
  textOfNamed,
} from './field-surroundings.ts';
import { hostOf, markedElements } from './marks.ts';
import { isShown } from './texts-around.ts';

const VALUE_CHARS = 80;
const HINT_CHARS = 120;
const MAX_CHOICES = 15;
const HIDDEN_VALUE = '•••';

/** What a person sees of each marked element and around it; without `marks`, of all. */
export function describeFields(marks?: readonly string[]): Record<string, FieldDescription> {
  const descriptions: Record<string, FieldDescription> = {};
  // An empty list asks for nothing, whereas a missing one asks for everything; without this line
  // both would still differ, but the whole page would be walked in vain.
  if (marks?.length === 0) return descriptions;
  const wanted = marks && new Set(marks);
  for (const element of markedElements('[data-pax]')) {
    const mark = element.getAttribute('data-pax') ?? '';
    if (!wanted || wanted.has(mark)) descriptions[mark] = describe(element);
  }
  return descriptions;
}

function describe(element: Element): FieldDescription {
  const host = hostOf(element);
  // Measured from the window's edge. For `y` the scroll offset is added, so a top of 300 in a page
  // scrolled by 1200 gives 1500.
  const box = host.getBoundingClientRect();
  const field = element as Partial<HTMLInputElement>;
  const tag = element.localName;
  const type = textOf(field.type).toLowerCase();
  const role = element.getAttribute('role') ?? '';
  const readOnly = field.readOnly === true;
  const isEditable = field.isContentEditable === true;
  const isSecret = isSecretField(element);
  // An empty secret stays empty, so the record still tells whether the field has been filled. Both
  // `value` and `text` must pass through here.
  const hidden = (text: string) => (isSecret ? text && HIDDEN_VALUE : cutText(text, VALUE_CHARS));
  const isTick = /^(?:checkbox|switch)$/.test(role);
  const isChoice = /radio|checkbox/.test(type) || tag.includes('button') || /radio|checkbox|switch|button/.test(role);
  const fieldset = host.closest('fieldset');
  const legend = fieldset?.querySelector('legend');
  return {
    tag,
    type,
    nameAttr: textOf(field.name),
    ac: element.getAttribute('autocomplete') ?? '',
    visible: isShown(host) || (host === element && (isLabelShown(element) || isClearField(element))),
    inView: box.bottom > 0 && box.top < innerHeight,
    readOnly,
    editable: (/^(?:input|textarea)$/.test(tag) && !readOnly) || isEditable,
    value: hidden(contentOf(element)),
    secret: isSecret,
    min: textOf(field.min),
    max: textOf(field.max),
    text: hidden(renderedText(element)),
    choices: tag === 'select' ? choicesOf(element as HTMLSelectElement) : null,
    placeholder: element.getAttribute('placeholder') ?? '',
    y: Math.round(box.top + scrollY),
    section: isChoice ? sectionOf(host) : '',
    optionLike: isOptionLike(element),
    label: /^(?:input|textarea|select|body)$/.test(tag) || isEditable ? labelOf(host) : isTick ? rowNameOf(host) : '',
    title: headingAbove(host),
    hint: cutText(textOfNamed(element, 'aria-describedby'), HINT_CHARS),
    ctx: contextOf(host),
    legend: legend ? renderedText(legend) : '',
  };
}

/** Of a list that takes several, all that are chosen. */
function contentOf(element: Element): string {
  // An input may have `multiple` too, but has no `selectedOptions`, and so falls back to its plain
  // value.
  const { multiple, selectedOptions, value } = element as Partial<HTMLSelectElement>;
  if (!(multiple && selectedOptions)) return textOf(value);
  return Array.from(selectedOptions, ({ text }) => cleanText(text)).join(', ');
}

/**
 * Elements of every kind come through here: a property may be missing, or be a number as `value`
 * is on a list item. Both become an empty string.
 */
const textOf = (value: unknown) => (typeof value === 'string' ? value : '');

/** Sites hide the input itself and draw its label. */
function isLabelShown(element: Element): boolean {
  // `labels` is null on a hidden input and missing on elements that cannot be labelled.
  const labels = Array.from((element as Partial<HTMLInputElement>).labels ?? []);
  return labels.some(isShown) || (element.parentElement?.localName === 'label' && isShown(element.parentElement));
}

function choicesOf(select: HTMLSelectElement): string[] {
  const texts = Array.from(select.options, (option) => cleanText(option.text));
  // Blank options go first, so that they use up none of the 15 places.
  return texts.filter(Boolean).slice(0, MAX_CHOICES);
}
