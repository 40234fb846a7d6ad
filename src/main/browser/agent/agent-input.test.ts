/*
 * Checks which input events one request of the cursor becomes, and which requests are refused with
 * an error. The expected events are matched in part, so a row names just the fields that it is
 * about.
 */
import { expect, test } from 'vitest';
import type { NativeInput } from '../../../shared/cursor-step.ts';
import { inputsOf } from './agent-input.ts';

// `mod` is a bit mask: 8 holds shift, 2 holds control. Names are matched by exact case, so `PgDn`
// becomes `PageDown` while `pgdn` stays as it is, with key code 0.
test.each([
  [
    { key: 'a', mod: 8 },
    { key: 'A', code: 'KeyA', keyCode: 65, shift: true },
  ],
  [
    { key: 'Return', mod: 2 },
    { key: 'Enter', code: 'Enter', keyCode: 13, control: true },
  ],
  [{ key: 'PgDn' }, { key: 'PageDown', code: 'PageDown', keyCode: 34 }],
  [{ key: 'pgdn' }, { key: 'pgdn', code: 'pgdn', keyCode: 0 }],
  [{ key: 'Space' }, { key: ' ', code: 'Space', keyCode: 32 }],
  [{ key: 'ы' }, { key: 'ы', code: 'ы', keyCode: 0 }],
  [{ key: 'F12' }, { keyCode: 123 }],
  [{ key: 'F13' }, { keyCode: 0 }],
  [{ key: 'constructor' }, { key: 'constructor', keyCode: 0 }],
])('presses %j', (request, press) => {
  expect(inputsOf({ op: 'key', ...request })).toMatchObject([
    { type: 'down', ...press },
    { type: 'up', ...press },
  ]);
});

test('types whole characters, also those that are on no key', () => {
  const typed = ['\n', '👋', '👩‍👧'].map((text) => inputsOf({ op: 'char', text })[0]);
  expect(typed).toMatchObject([{ key: 'Enter' }, { key: '👋' }, { kind: 'text', text: '👩‍👧' }]);
});

// The first text is one character over the limit, which gives the same error as a key that isn't a
// string.
test.each([
  [{ op: 'text', text: 'а'.repeat(100_001) }, 'Native input needs a text'],
  [{ op: 'key', key: 7 }, 'Native input needs a text'],
  [{ op: 'click', x: 'here', y: 1 }, 'Native input needs a point on the page'],
  [{ op: 'reload' }, 'Unknown native input of the spirit'],
])('refuses what no hand does: %j', (request, reason) => {
  expect(() => inputsOf(request as NativeInput)).toThrow(reason);
});
