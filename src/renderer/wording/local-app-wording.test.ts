/*
 * Checks that the answers of Word, the Office add-ins and Blender come out in one common form, and
 * what that form then allows in the window. The bridge is replaced by a fake whose answers each
 * test sets.
 */
import { expect, test } from 'vitest';
import { main } from '../testing/fake-bridge.ts';
import { canChooseLocation, LOCAL_APPS, type LocalAppStatus, stepsDone, toolsOn } from './local-app-wording.ts';

/**
 * expect.fail throws, so a missing program stops the test here and the result needs no null check.
 */
const app = (id: string) => LOCAL_APPS.find((known) => known.id === id) ?? expect.fail();

// Goes through the real descriptors and not the mapping functions, so a wrong bridge call would
// show as well.
test('what the programs answer reads the same for all of them', async () => {
  const disabled = { state: 'disabled_by_word', registered: true, message: 'Word выключил дополнение.' } as const;
  const connected = { state: 'connected', enabled: true, message: '', verified: true } as const;
  main.reset({
    answers: {
      wordStatus: () => disabled,
      // Puts the application's id into the message, which proves that the Excel entry asks for
      // Excel and not for another program.
      officeSetEnabled: ({ application }) => ({ ok: true, value: { ...disabled, message: application } }),
      blenderStatus: () => connected,
      // Stands for a person who closed the dialog without choosing.
      blenderChooseExecutable: () => null,
      // A refusal carries ok, whereas the status above doesn't; the two shapes are told apart by
      // that.
      blenderSetEnabled: () => ({ ok: false, reason: 'Это не Blender.' }),
    },
  });
  expect(await app('word').status()).toEqual({ ...disabled, state: 'disabled_by_app' });
  expect(await app('excel').setEnabled(true)).toMatchObject({ value: { state: 'disabled_by_app', message: 'excel' } });
  const blender = await app('blender').status();
  expect(blender).toMatchObject({ state: 'on', registered: true, toolsOn: true });
  expect(await app('blender').chooseLocation?.()).toBeNull();
  expect(await app('blender').setEnabled(true)).toEqual({ ok: false, reason: 'Это не Blender.' });
});

// The last row has the same state as the first but isn't confirmed: its steps are hidden and the
// location may be chosen.
test.each([
  ['on', true, 4, false],
  ['not_found', true, 0, true],
  ['addon_missing', true, 1, false],
  ['not_checked', true, null, false],
  ['on', false, null, true],
] as const)('Blender that is %s (confirmed: %s) has %s steps behind it', (state, verified, steps, choosable) => {
  const status: LocalAppStatus = { state, registered: true, message: '', verified, toolsOn: false };
  expect(stepsDone({ status })).toBe(steps);
  expect(canChooseLocation({ app: app('blender'), status })).toBe(choosable);
  // The status says toolsOn: false, which must win even in the rows where the state is 'on'.
  expect(toolsOn(status)).toBe(false);
});
