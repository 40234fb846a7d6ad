import { cutText } from '../../../../shared/cut-text.ts';
import type { StepFact, ToolWording } from '../tool-wording.ts';

const OBJECT_LIMIT = 60;

/** Of what is being done, and of what was done. */
export type Verbs = readonly [present: string, past: string];

export const shortened = (text: string, maxLength: number) =>
  text.length > maxLength ? `${cutText(text, maxLength).trimEnd()}…` : text;

export const clipped = (text: string) => shortened(text.replace(/\s+/g, ' ').trim(), OBJECT_LIMIT);

export const capitalized = (text: string) => text.slice(0, 1).toUpperCase() + text.slice(1);

export const quoted = (text: string) => `«${clipped(text)}»`;

/** The verbs with what they are about, or with a word in its place. */
export function phrased([present, past]: Verbs, shown: string | null, fallback = ''): Phrase {
  const object = shown ? quoted(shown) : fallback;
  return object ? { present: `${present} ${object}`, past: `${past} ${object}` } : { present, past };
}

type Phrase = Pick<ToolWording, 'present' | 'past'>;

/** What can't be told is left out. */
export const facts = (...told: readonly (readonly [label: string, value: string | null])[]): readonly StepFact[] =>
  told.flatMap(([label, value]) => (value ? [{ label, value }] : []));
