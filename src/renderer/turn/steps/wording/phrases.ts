import type { JsonObject } from '../../../../contract/json-object.ts';
import { cutText } from '../../../../shared/cut-text.ts';
import { shownName } from '../../../../shared/hidden-characters.ts';
import type { Describe, StepFact, StepTally, ToolWording, Verbs } from './tool-wording.ts';

/** Words that are the same for every call. */
export const fixed =
  (...[present, past]: Verbs): Describe =>
  () => ({ present, past, object: null, tally: null, facts: [] });

/** The words of a tool that is about one of its arguments. */
export const anArgument =
  (
    verbs: Verbs,
    name: string,
    label: string,
    tally: (object: string | null) => StepTally | null = () => null,
  ): Describe =>
  ({ args }) => {
    const object = text(args, name);
    return { ...phrased(verbs, object), object, tally: tally(object), facts: facts([label, object]) };
  };

/** An argument that says something. */
export function text(args: Readonly<JsonObject>, name: string): string | null {
  const value = args[name];
  return typeof value === 'string' ? value.trim() || null : null;
}

export const firstArgument = (args: Readonly<JsonObject>, names: readonly string[]): string | null =>
  names.map((name) => text(args, name)).find((value) => value !== null) ?? null;

/** The verbs with what they are about, or with a word in its place. */
export function phrased([present, past]: Verbs, shown: string | null, fallback = ''): Phrase {
  const object = shown ? quoted(shown) : fallback;
  return object ? { present: `${present} ${object}`, past: `${past} ${object}` } : { present, past };
}

type Phrase = Pick<ToolWording, 'present' | 'past'>;

/** What can't be told is left out. */
export const facts = (...told: readonly (readonly [label: string, value: string | null])[]): readonly StepFact[] =>
  told.flatMap(([label, value]) => (value ? [{ label, value }] : []));

export const codeFact = (label: string, value: string | null): readonly StepFact[] =>
  value ? [{ label, value, code: true }] : [];

const OBJECT_LIMIT = 60;

export const quoted = (text: string) => `«${clipped(text)}»`;

export const clipped = (text: string) => shortened(text.replace(/\s+/g, ' ').trim(), OBJECT_LIMIT);

export const shortened = (text: string, maxLength: number) =>
  text.length > maxLength ? `${cutText(text, maxLength).trimEnd()}…` : text;

export const capitalized = (text: string) => text.slice(0, 1).toUpperCase() + text.slice(1);

/** The last part of a path, to be shown. */
export const baseName = (path: string) => shownName(path.split(/[/\\]/).findLast((segment) => segment !== '') ?? path);

export const pageName = (address: string) =>
  address
    .replace(/^[a-z]+:\/\//i, '')
    .replace(/^www\./i, '')
    .replace(/\/+$/, '');

/** A tool's name as words. */
export const spelled = (name: string) => name.replace(/[_-]+/g, ' ').trim();
