/*
 * Checks the limits on the port and the state used in desktop sign-in.
 */
import { expect, test } from 'vitest';
import { desktopSignInPortSchema, desktopSignInStateSchema } from './sign-in.ts';

test('the port of the callback is a plain number above the system ports', () => {
  expect(['1024', '65535'].map((port) => desktopSignInPortSchema.parse(port))).toEqual([1024, 65_535]);
  // Number would read '1e4' and ' 8080', so the pattern has to refuse them; 1023 and 65536 fit the
  // pattern and fail on the range.
  for (const port of ['0999', '999', '1023', '123456', '65536', '1e4', ' 8080', '8080\n']) {
    expect(desktopSignInPortSchema.safeParse(port).success, port).toBe(false);
  }
});

test('a state is 16 to 128 characters that need no encoding', () => {
  // 5 × 25 = 125 characters, just under the maximum.
  expect(desktopSignInStateSchema.safeParse('aB3_-'.repeat(25)).success).toBe(true);
  for (const state of ['a'.repeat(15), 'a'.repeat(129), `${'a'.repeat(16)}=`, `${'a'.repeat(16)}+`]) {
    expect(desktopSignInStateSchema.safeParse(state).success, state).toBe(false);
  }
});
