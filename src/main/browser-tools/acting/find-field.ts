/*
 * Finds the field that a label and its value mean together. Each candidate scores ten times how
 * well a name of it matches, plus how well its kind can take the value, so the value only decides
 * between equally good names. A zero in either rules the candidate out.
 */
import { type FormField, itemsOf } from '../reading/form-fields.ts';
import type { NumberedField } from '../reading/page-fields.ts';
import { type FieldValue, normalText, valueText, yesOrNo } from './field-values.ts';

const LONG_TEXT = 100;
const YES_OR_NO = /^(?:да|нет|true|false)$/i;

/** The field that the model names by its label. What frames the page, such as its menu, has none. */
export function fieldLabelled(
  fields: readonly NumberedField[],
  label: string,
  value: FieldValue,
): NumberedField | undefined {
  let best: NumberedField | undefined;
  let bestScore = 0;
  // Boxes come before their group and only a higher score replaces the best, so a tie goes to the
  // box, and between fields to the earlier one.
  for (const numbered of fields.flatMap((field) => [...boxesOf(field, value), field])) {
    const { field } = numbered;
    // Without any name the maximum is -Infinity, which counts as no match below.
    const named = field.inPageFrame
      ? 0
      : Math.max(...labelsOf(field).map((each, index) => nameScore(each, label, index)));
    const fit = named > 0 ? fitOf(field, value) : 0;
    const score = fit > 0 ? named * 10 + fit : 0;
    if (score <= bestScore) continue;
    best = numbered;
    bestScore = score;
  }
  return best;
}

/** Each box of a group is a field, too, for whoever answers yes or no. */
function boxesOf({ id, field }: NumberedField, value: FieldValue): readonly NumberedField[] {
  if (field.kind !== 'check' || field.options.length < 2 || yesOrNo(value) === null) return [];
  // The box keeps the number of its group, so reports name that.
  return field.options.map((option) => ({ id, field: { ...field, options: [option], label: option.name } }));
}

/** What people may call it, the best name first. */
function labelsOf(field: FormField): readonly string[] {
  const [first] = itemsOf(field);
  if (!first) return [];
  const { label, legend, placeholder, title, section, hint } = first.page;
  const others =
    'item' in field ? [first.name, label, legend, placeholder, title, section] : [legend, label, title, section];
  return Array.from(new Set([field.label, ...others, hint].filter((text) => text && text !== '?')));
}

/**
 * "Присылать новости" begins "Присылать новости о парусах" and scores 2, or 2.5 if that is the
 * first name; "новости" alone is a part and scores 1. A beginning must end with its word: "Город"
 * doesn't begin "Городской" here.
 */
function nameScore(candidate: string, label: string, index: number): number {
  const [name, wanted] = [normalText(candidate), normalText(label)];
  if (wanted === '') return 0;
  const words = wordsOf(wanted);
  const isPart = words.length > 0 && words.every((word) => wordsOf(name).includes(word));
  const startsSo = name.startsWith(wanted) && !/^[\p{L}\d]/u.test(name.slice(wanted.length));
  const score = name === wanted ? 3 : startsSo ? 2 : isPart ? 1 : 0;
  return score > 0 && index === 0 ? score + 0.5 : score;
}

/**
 * Knows lower-case letters only, so texts go through `normalText` first.
 */
const wordsOf = (text: string) => text.split(/[^a-zа-я\d]+/).filter(Boolean);

/**
 * A group or list whose options don't contain the value gets 0, however well it is named.
 */
function fitOf(field: FormField, value: FieldValue): number {
  if (typeof value === 'object') return { check: 2, popup: 1 }[field.kind as string] ?? 0;
  const text = valueText(value);
  if (text.length > LONG_TEXT) return field.kind === 'text' ? 2 : 0;
  if ('item' in field) return 1;
  if (field.kind === 'check' && YES_OR_NO.test(text)) return 2;
  return field.options.some(({ name }) => normalText(name).includes(normalText(text))) ? 2 : 0;
}
