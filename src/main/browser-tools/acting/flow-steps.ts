/*
 * Turns the untyped steps that a model sends into checked FlowStep values, or into a text that
 * tells it what was wrong. readSteps checks the list, readStep sorts each entry into address, wait
 * or gesture, and readParams evens out the parameters' types. The result is all or nothing: no
 * half-read list comes out. No state is kept between calls. The key check and its message are
 * exported too, because a single key press is checked by the same rule.
 */
import { isJsonObject, type JsonObject } from '../../../contract/json-object.ts';
import type { CursorStep, StepParams } from '../../../shared/cursor-step.ts';
import { cutText } from '../../../shared/cut-text.ts';
import { addressFromInput } from '../../browser/typed-address.ts';

const MAX_STEPS = 60;
const MAX_ECHO = 120;
const DEFAULT_WAIT_S = 10;

/** The ones that the model is told of. */
const GESTURES: ReadonlySet<string> = new Set([
  ...['show', 'click', 'type', 'choose', 'slide', 'hold', 'scroll', 'select', 'drag', 'key', 'handoff', 'wait'],
  'waitFor',
]);
const TYPING = /^(?:type|choose|slide|key|select|drag)$/;
/**
 * Any number of modifiers, then exactly one key. "Ctrl++" passes, since the last plus is the
 * single character, but "Ctrl+" and "Ctrl" alone fail for want of a key. F24 passes and F25
 * doesn't.
 */
const KEY =
  /^(?:(?:ctrl|control|alt|option|shift|meta|cmd|command|win|super)\+)*(?:.|f(?:[1-9]|1\d|2[0-4])|del(?:ete)?|esc(?:ape)?|ins(?:ert)?|enter|return|tab|space(?:bar)?|backspace|home|end|page ?(?:up|down)|pgup|pgdn|(?:arrow)?(?:up|down|left|right))$/iu;
const TEXT_PARAMS = ['text', 'option', 'key', 'message'] as const;
const NUMBER_PARAMS = ['ms', 'sec', 'timeout', 'y', 'dur'] as const;

/**
 * Users tell the three apart by which property is there. A gesture whose primitive is "waitFor" is
 * still a CursorStep, not the second form.
 */
export type FlowStep = { readonly nav: string } | { readonly waitFor: string; readonly timeout: number } | CursorStep;

/**
 * Takes the raw argument, so it must bear anything: what isn't a list, or has no objects in it,
 * counts as no typing.
 */
export const isTyping = (steps: unknown) =>
  Array.isArray(steps) && steps.some((step) => isJsonObject(step) && TYPING.test(String(step.primitive)));

export const isKey = (name: string) => KEY.test(name);

export const noKey = (name: string) => `нет клавиши ${echo(name)} — например "Escape", "Delete", "Ctrl+S"`;

/** The model's steps, or why they can't be taken. */
export function readSteps(steps: unknown): readonly FlowStep[] | string {
  if (!Array.isArray(steps) || steps.length < 1 || steps.length > MAX_STEPS || !steps.every(isJsonObject)) {
    return `✗ flow: steps — список из 1–${MAX_STEPS} шагов`;
  }
  const read: FlowStep[] = [];
  for (const step of steps) {
    const known = readStep(step);
    // A text can only be a refusal, as no FlowStep is one. The first bad step refuses the whole
    // list.
    if (typeof known === 'string') return known;
    read.push(known);
  }
  return read;
}

function readStep({ nav, waitFor, timeout, primitive, target, params }: JsonObject): FlowStep | string {
  // An address wins over waitFor and primitive in the same step; null counts as not given.
  if (nav !== undefined && nav !== null) {
    const address = typeof nav === 'string' ? addressFromInput(nav) : null;
    return address === null ? `✗ flow: переход ${echo(nav)} — нужен адрес с https://` : { nav: address };
  }
  if (typeof waitFor === 'string' && waitFor !== '') {
    // A timeout of 0, below 0 or written as a text gives way to 10 seconds.
    return { waitFor, timeout: typeof timeout === 'number' && timeout > 0 ? timeout : DEFAULT_WAIT_S };
  }
  if (typeof primitive !== 'string' || !GESTURES.has(primitive)) {
    return `✗ flow: нет жеста ${echo(primitive ?? '')} — есть ${Array.from(GESTURES).join(', ')}`;
  }
  const read = readParams(params);
  // Works only after readParams, which has made the key a text. A missing key is tested as an
  // empty one and refused.
  if (primitive === 'key' && !isKey(read.key ?? '')) return `✗ flow: ${noKey(read.key ?? '')}`;
  return { primitive, ...(target !== undefined && target !== null && { target }), params: read };
}

/**
 * Quoting escapes line breaks and quotes, so whatever the model sent stays on one line of the
 * message.
 */
const echo = (value: unknown) => JSON.stringify(cutText(String(value), MAX_ECHO));

/** Models write numbers as texts and texts as numbers. */
function readParams(given: unknown): StepParams {
  // A copy, because the loops below overwrite and delete entries.
  const params: JsonObject = isJsonObject(given) ? { ...given } : {};
  for (const name of TEXT_PARAMS) if (name in params) params[name] = String(params[name] ?? '');
  for (const name of NUMBER_PARAMS) {
    if (!(name in params)) continue;
    // "250" becomes 250. "soon" gives NaN and is dropped, so that later sums over these numbers
    // fall back on their defaults.
    const number = Number(params[name]);
    if (Number.isFinite(number)) params[name] = number;
    else delete params[name];
  }
  return params;
}
