import type { JsonObject } from '../../../../contract/json-object.ts';
import type { StepTally, ToolWording, WordingContext } from '../tool-wording.ts';
import { facts, phrased, type Verbs } from './phrases.ts';

export interface DescribedCall {
  readonly args: Readonly<JsonObject>;
  readonly context: WordingContext;
  /** The host of the page that a browser step acted on. */
  readonly site: string | null;
  readonly result: string | undefined;
}

/** Puts the calls of one tool into words. */
export type Describe = (call: DescribedCall) => ToolWording;

/** An argument that says something. */
export function text(args: Readonly<JsonObject>, name: string): string | null {
  const value = args[name];
  return typeof value === 'string' ? value.trim() || null : null;
}

export const firstArgument = (args: Readonly<JsonObject>, names: readonly string[]): string | null =>
  names.map((name) => text(args, name)).find((value) => value !== null) ?? null;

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
