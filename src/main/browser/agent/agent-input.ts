/*
 * Turns one request of the cursor into the input events that a page receives, and keeps no state
 * between requests. Each request is checked at run time whatever its type says: texts by kind and
 * length, points by being finite, and an unknown operation ends in an error. Clicks and moves
 * become pointer events, keys and single characters become a down and an up, and longer text goes
 * in as one event.
 */
import type { ToolInput } from '../../../platform/web/page-tools.ts';
import type { NativeInput } from '../../../shared/cursor-step.ts';

const MAX_TEXT_LENGTH = 100_000;
const MAX_CHARACTER_LENGTH = 8;
const MAX_KEY_LENGTH = 32;
const ALT = 1;
const CONTROL = 2;
const META = 4;
const SHIFT = 8;

/**
 * A map, since the name comes from outside: on a plain object `constructor` would find an
 * inherited member.
 */
const ALIASES = new Map(
  Object.entries({
    ...{ Del: 'Delete', Esc: 'Escape', Ins: 'Insert', Space: ' ', Return: 'Enter', PgUp: 'PageUp', PgDn: 'PageDown' },
    ...{ Up: 'ArrowUp', Down: 'ArrowDown', Left: 'ArrowLeft', Right: 'ArrowRight' },
  }),
);
/** As Windows counts them, which pages read. */
const KEY_CODES = new Map(
  Object.entries({
    ...{ Backspace: 8, Tab: 9, Enter: 13, Escape: 27, ' ': 32, PageUp: 33, PageDown: 34, End: 35, Home: 36 },
    ...{ ArrowLeft: 37, ArrowUp: 38, ArrowRight: 39, ArrowDown: 40, Insert: 45, Delete: 46 },
    ...Object.fromEntries(Array.from({ length: 12 }, (_, index) => [`F${index + 1}`, 112 + index])),
  }),
);

const NOTHING_HELD = { alt: false, control: false, meta: false, shift: false };

/** What a hand does for one request of the agent's cursor. The page may ask for anything. */
export function inputsOf(request: NativeInput): readonly ToolInput[] {
  switch (request.op) {
    case 'click':
      return [pointer('move', request, false), pointer('down', request), pointer('up', request, false)];
    case 'down':
    case 'move':
      // A lone move has the button held, as in a drag, unlike the move that opens a click.
      return [pointer(request.op, request)];
    case 'up':
      return [pointer('up', request, false)];
    case 'char':
      return typed(readText(request.text, MAX_CHARACTER_LENGTH));
    case 'text':
      return [{ kind: 'text', text: readText(request.text, MAX_TEXT_LENGTH) }];
    case 'key': {
      const { key, mod, commands } = request;
      // Commands of another shape are dropped without an error, and the key is pressed all the
      // same.
      const isEditing = Array.isArray(commands) && commands.every((command) => typeof command === 'string');
      return press({ ...named(readText(key, MAX_KEY_LENGTH), mod), ...(isEditing && { commands }) });
    }
    default:
      throw new Error('Unknown native input of the spirit');
  }
}

type Key = Omit<Extract<ToolInput, { kind: 'key' }>, 'kind' | 'type' | 'location' | 'repeat'>;

function press(key: Key): readonly ToolInput[] {
  const input = { kind: 'key', location: 0, repeat: false, ...key } as const;
  // Commands go with the down event alone, so that one press doesn't ask for the same edit twice.
  const { commands: _, ...released } = input;
  return [
    { ...input, type: 'down' },
    { ...released, type: 'up' },
  ];
}

function typed(character: string): readonly ToolInput[] {
  // A run of line breaks is one Enter, so `\r\n` doesn't press it twice.
  const key = /^[\r\n]+$/.test(character) ? 'Enter' : character;
  // Several signs in one, such as a family of emoji, are on no key.
  if (key === character && [...key].length !== 1) return [{ kind: 'text', text: character }];
  return press({ ...NOTHING_HELD, key, code: '', keyCode: KEY_CODES.get(key) ?? 0 });
}

function named(name: string, held: unknown): Key {
  const modifiers = typeof held === 'number' ? held : 0;
  const shift = (modifiers & SHIFT) !== 0;
  const key = ALIASES.get(name) ?? name;
  const capital = key.toUpperCase();
  const isLetter = /^[A-Z]$/.test(capital);
  const isDigit = /^\d$/.test(key);
  // With modifiers 8, `a` gives key `A`, code `KeyA` and key code 65. `ß` keeps its form under
  // shift, because its capital is two letters long.
  return {
    key: shift && [...key].length === 1 && [...capital].length === 1 ? capital : key,
    code: key === ' ' ? 'Space' : isLetter ? `Key${capital}` : isDigit ? `Digit${key}` : key,
    keyCode: KEY_CODES.get(key) ?? (isLetter || isDigit ? capital.charCodeAt(0) : 0),
    ...{ alt: (modifiers & ALT) !== 0, control: (modifiers & CONTROL) !== 0, meta: (modifiers & META) !== 0, shift },
  };
}

function pointer(
  type: 'down' | 'move' | 'up',
  at: { readonly x: unknown; readonly y: unknown },
  isHeld = true,
): ToolInput {
  // A missing coordinate becomes NaN and is refused, while the string `12` passes as 12.
  const [x, y] = [Number(at.x), Number(at.y)];
  if (!(Number.isFinite(x) && Number.isFinite(y))) throw new Error('Native input needs a point on the page');
  return { kind: 'pointer', type, x, y, button: 0, buttons: isHeld ? 1 : 0, clicks: 1, ...NOTHING_HELD };
}

function readText(text: unknown, maxLength: number): string {
  if (typeof text === 'string' && text.length <= maxLength) return text;
  throw new Error('Native input needs a text');
}
