/*
 * Exercises createApplicationSwitches with fake add-ins whose answers the tests control. addin
 * makes one such fake, and openSwitches builds the switches around defaults in which no program is
 * on, so a test passes in only what it cares about. The tests then drive the start check, a
 * recheck or a note about Word, and read the result through the asynchronous questions and the two
 * mocks, warn and onSwitched.
 */
import { expect, test, vi } from 'vitest';
import type { OfficeAddinStatus } from '../../../shared/local-applications.ts';
import type { OfficeAddin } from '../addins/office-addin.ts';
import { createApplicationSwitches } from './application-switches.ts';

type State = OfficeAddinStatus['state'];

/**
 * The state is asked for afresh at each status call, so a test can return a promise that it
 * settles later or one that rejects.
 */
function addin(state: () => State | Promise<State>) {
  const refresh = vi.fn(async () => {});
  const status = vi.fn(async () => ({ state: await state(), registered: true, message: '' }));
  return { status, refresh, setEnabled: status } satisfies OfficeAddin;
}

function openSwitches(others: object, environment = {}) {
  const warn = vi.fn();
  // One fake serves for three programs. Its state counts as off, for only 'on' counts as on.
  const absent = addin(() => 'unavailable');
  const officeAddins = { word: absent, excel: absent, powerpoint: absent };
  const onSwitched = vi.fn();
  // An empty environment is passed on purpose: without one the code reads process.env, and a
  // variable set on the developer's machine could change the results.
  const deps = { officeAddins, blender: { enabled: () => false }, onSwitched, logger: { warn } as never, environment };
  return { switches: createApplicationSwitches({ ...deps, ...others }), warn, onSwitched };
}

test('at start the add-ins are asked, then registered for this version', async () => {
  const officeAddins = { word: addin(() => 'on'), excel: addin(() => 'off'), powerpoint: addin(() => 'on') };
  const { switches } = openSwitches({ officeAddins });
  expect(await switches.documentsOn()).toBe(false);
  // Not awaited yet: checkAtStart replaces the promises before it first waits, so the questions
  // below already wait for the new answers.
  const checked = switches.checkAtStart();
  expect(await switches.documentsOn()).toBe(true);
  expect(await switches.officeOn()).toEqual({ spreadsheets: false, presentations: true });
  expect(await switches.anyApplicationOn()).toBe(true);
  await checked;
  // Excel is off and is refreshed all the same: the switches leave it to the add-in what a refresh
  // means when it is disabled.
  for (const { refresh } of Object.values(officeAddins)) expect(refresh).toHaveBeenCalledOnce();
});

test('what fails counts as off', async () => {
  const broken = addin(() => Promise.reject(new Error('No registry')));
  broken.refresh.mockRejectedValue(new Error('No registry'));
  const { switches, warn } = openSwitches({ officeAddins: { word: broken, excel: broken, powerpoint: broken } });
  await switches.checkAtStart();
  expect(await switches.documentsOn()).toBe(false);
  expect(await switches.anyApplicationOn()).toBe(false);
  // The Word and Office chains run side by side, so the messages are sorted before they are
  // compared. Excel and PowerPoint share one Promise.all, which reports only the first rejection:
  // three broken programs give two warnings for each step, not three.
  expect(warn.mock.calls.flat().sort()).toEqual([
    'Office add-in check failed: No registry',
    'Office add-in refresh failed: No registry',
    'Word add-in check failed: No registry',
    'Word add-in refresh failed: No registry',
  ]);
});

test("the person's switch outlasts a check that began before it", async () => {
  let answer = (_: State) => {};
  // The executor runs inside checkAtStart, before that call returns, so answer is already the real
  // resolver when the test uses it.
  const word = addin(() => new Promise((resolve) => (answer = resolve)));
  const off = addin(() => 'off');
  const { switches, onSwitched } = openSwitches({ officeAddins: { word, excel: off, powerpoint: off } });
  const checked = switches.checkAtStart();
  // Word alone makes the agent a place to work in, too.
  const on = () => Promise.all([switches.documentsOn(), switches.anyApplicationOn()]);
  switches.noteWord({ state: 'on', registered: true, message: '' });
  // The late 'off' finds wordOn already true and leaves it alone.
  answer('off');
  await checked;
  expect(await on()).toEqual([true, true]);
  // The start check and the first note have each announced a switch. Clearing them lets the next
  // expectation count the second note alone.
  onSwitched.mockClear();
  switches.noteWord({ state: 'off', registered: true, message: '' });
  expect(onSwitched).toHaveBeenCalledOnce();
  expect(await on()).toEqual([false, false]);
});

test('forced on, document tools need no Office program', async () => {
  const off = addin(() => 'off');
  const { switches } = openSwitches(
    { officeAddins: { word: off, excel: off, powerpoint: off } },
    { ORVANTA_DOCUMENT_TOOLS: '1' },
  );
  await switches.checkAtStart();
  // Both calls would turn things off if the force didn't come first.
  switches.noteWord({ state: 'off', registered: true, message: '' });
  switches.recheck();
  expect(await switches.documentsOn()).toBe(true);
  // Without their rules the model would have the tools of Excel and PowerPoint and not know how to use them.
  expect(await switches.officeOn()).toEqual({ spreadsheets: true, presentations: true });
  expect(off.status).not.toHaveBeenCalled();
});

test('Blender alone makes the agent a place to work in', async () => {
  const blender = { enabled: () => true };
  const { switches, onSwitched } = openSwitches({ blender });
  // No start check is needed here: Word's question is settled from the beginning, and recheck
  // alone reads Blender.
  switches.recheck();
  expect(onSwitched).toHaveBeenCalledOnce();
  expect(await switches.anyApplicationOn()).toBe(true);
  expect(await switches.officeOn()).toEqual({ spreadsheets: false, presentations: false });
});
