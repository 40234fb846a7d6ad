/*
 * Exercises the request and send channels on a fake desktop, with no more services than the cases
 * need. `openProgram` builds an app with nobody signed in, lets a test replace members of it,
 * registers the channels and returns a `request` helper that goes through the hub as the page
 * would. A call therefore passes the sender check, the row and the handling of failures together.
 * Replacement is shallow: a test that gives `serverLink` or `accounts` has to supply the whole
 * member.
 */
import { expect, test, vi } from 'vitest';
import { IPC_CHANNELS, type RequestKey } from '../../bridge/channels.ts';
import type { MessageSender } from '../../platform/channel-hub.ts';
import { createFakeDesktop } from '../../platform/fake/fake-desktop.ts';
import { refusal, success } from '../../shared/result.ts';
import { AccountUnknown } from '../account/account-seat.ts';
import type { App } from '../app.ts';
import { createOfficeAddins } from '../office/addins/office-addins.ts';
import { createBlenderApp } from '../office/blender/blender-app.ts';
import { isOwnRendererFrame, rendererLocation } from '../window/renderer-location.ts';
import { registerChannels } from './register-channels.ts';

/**
 * Both parts have to fit before a channel listens: the address and the top frame. The `#chat` at
 * the end does no harm.
 */
const INTERFACE = { frameAddress: 'https://orvanta.app/#chat', topFrame: true } as MessageSender;
const FILE_ID = `fil_${'0'.repeat(32)}`;

/**
 * Waiting for the account fails at once with the error that stands for nobody being seated, which
 * brings a row's `withoutAccount` into play.
 */
const noAccount = {
  ready: async () => {
    throw new AccountUnknown();
  },
};

/** The program as it is with nobody signed in, and nothing of the person's own to work with. */
function openProgram(changes: object = {}) {
  const desktop = createFakeDesktop();
  const warn = vi.fn();
  // The cast at the end lets this partial object pass for an App, so a row that reaches into a
  // member left out here fails at run time, not in the type check.
  const app = {
    desktop,
    logger: { warn },
    accounts: noAccount,
    serverLink: { session: () => ({ state: () => ({ authenticated: false }) }) },
    theme: {},
    officeAddins: createOfficeAddins({ application: desktop.application, system: { platform: 'linux', env: {} } }),
    blender: createBlenderApp({ platform: 'linux' } as Parameters<typeof createBlenderApp>[0]),
    window: { current: () => null },
    applications: { recheck() {}, noteWord() {} },
    openDocuments: { goToCell: async () => refusal('Excel не подключён.') },
    ...changes,
  } as unknown as App;
  // The real frame check is used, not a stub, so the senders given by the tests are judged by
  // their address and position.
  registerChannels(app, (sender) => isOwnRendererFrame(sender, rendererLocation()));
  return {
    desktop,
    warn,
    request: (key: RequestKey, argument?: unknown, sender = INTERFACE) =>
      desktop.channels.request(IPC_CHANNELS[key], argument, sender),
  };
}

// Each frame is wrong in one respect: the first has the right address but is nested, the second is
// a top frame with a foreign address.
test.each([
  { frameAddress: 'https://orvanta.app/', topFrame: false },
  { frameAddress: 'https://example.com/', topFrame: true },
])('nobody but the interface itself is heard: $frameAddress, top frame $topFrame', async (frame) => {
  const updates = { apply: vi.fn(), setTurns: vi.fn() };
  const { request, desktop } = openProgram({ updates });
  const stranger = frame as MessageSender;
  await expect(request('updateApply', undefined, stranger)).rejects.toThrow(
    'Rejected orvanta:update:apply from an untrusted frame',
  );
  // A send brings no error back, so only the untouched mock can show that it was dropped.
  desktop.channels.send(IPC_CHANNELS.updateTurns, 1, stranger);
  expect(updates.apply).not.toHaveBeenCalled();
  expect(updates.setTurns).not.toHaveBeenCalled();

  // The sender is right this time. NaN is dropped by the row itself and 2 gets through, which
  // leaves the single call [2].
  desktop.channels.send(IPC_CHANNELS.updateTurns, Number.NaN, INTERFACE);
  desktop.channels.send(IPC_CHANNELS.updateTurns, 2, INTERFACE);
  expect(updates.setTurns.mock.calls).toEqual([[2]]);
});

// The third member is the argument, left out where the channel needs none. The last row names no
// answer for a missing account and so gets the general refusal.
test.each<[RequestKey, unknown, unknown?]>([
  ['filesList', refusal('unreachable')],
  ['filesReplace', refusal('unreachable'), FILE_ID],
  ['filesOpen', refusal('unreachable'), FILE_ID],
  ['chatArtifactHead', refusal('unreachable'), 'a1'],
  ['chatEngineState', { status: 'idle', reason: 'catalog-unavailable' }],
  ['appMarkReleasesSeen', undefined],
  ['appLastSeenRelease', refusal('Войдите в Orvanta, чтобы продолжить.')],
])('with nobody signed in, %s has an answer of its own', async (key, answer, argument) => {
  expect(await openProgram().request(key, argument)).toEqual(answer);
});

test('a list that nobody can read is no empty list', async () => {
  // Chat channels otherwise turn failures into answers; this one has to reject, so that the page
  // can keep the list it has.
  await expect(openProgram().request('chatTaskBoard')).rejects.toThrow('Войдите в Orvanta, чтобы продолжить.');
});

test('an account whose server can not be reached is told as a lost connection', async () => {
  // The account still can't be had, as by default. Only the session now says that somebody is
  // signed in, and that alone changes the words from signing in to a lost connection.
  const { request } = openProgram({
    serverLink: { session: () => ({ state: () => ({ authenticated: true }) }) },
  });
  const offline = refusal('Нет связи с сервером Orvanta. Попробуйте ещё раз чуть позже.');
  expect(await request('chatModels')).toEqual(offline);
  expect(await request('chatThreadGroups')).toEqual(offline);
});

// Near misses: 'Dark' differs from a theme only in its case, 'word' has channels of its own, and
// the range 'A1:B' lacks its second row number.
test.each<[RequestKey, unknown, string]>([
  ['apiRequest', 'models', 'Rejected an operation the renderer may not call'],
  ['adminRequest', { params: {} }, 'Rejected an admin request without an operation'],
  ['appSetTheme', 'Dark', 'Rejected theme payload'],
  ['officeStatus', 'word', 'Unknown Office add-in'],
  ['officeSetEnabled', undefined, 'Unknown Office add-in'],
  ['officeGoToCell', { book: 'b', sheet: 's', range: 'A1:B' }, 'Invalid cell link'],
])('%s fails on %j', async (key, argument, message) => {
  // None of these channels belongs to the chat group, so their errors come out as rejections.
  await expect(openProgram().request(key, argument)).rejects.toThrow(message);
});

test('a full disk is told in words that the person can use', async () => {
  // Throws on the spot with the code that Node gives to a write on a full disk.
  const full = () => {
    throw Object.assign(new Error('ENOSPC: no space left on device, write'), { code: 'ENOSPC' });
  };
  const { request } = openProgram({
    logger: { error: vi.fn() },
    theme: { set: full },
    accounts: { ready: async () => ({ chat: { createSession: full } }) },
  });
  // One failure, two forms: a channel outside the chat rejects with the readable words, a chat
  // channel resolves with a refusal that holds them.
  await expect(request('appSetTheme', 'dark')).rejects.toThrow('На диске закончилось место');
  expect(await request('chatCreateSession', { workingDirectory: null })).toEqual(
    refusal(expect.stringContaining('На диске закончилось место')),
  );
});

test('on a system without Office and Blender, the switches say so', async () => {
  const { request } = openProgram();
  // Matches the program's name and the word after it, so the rest of the sentence may change.
  const absent = (program: string) => expect.objectContaining({ message: expect.stringContaining(`${program} под`) });
  expect(await request('wordStatus')).toEqual(absent('Word'));
  expect(await request('officeStatus', 'excel')).toEqual(absent('Excel'));
  expect(await request('blenderRecheck')).toEqual(absent('Blender'));
  // Switching off has to say the same as switching on. Word's status comes wrapped in `success`,
  // Blender's comes bare.
  for (const enabled of [false, true]) {
    expect(await request('wordSetEnabled', enabled)).toEqual(success(absent('Word')));
    expect(await request('blenderSetEnabled', enabled)).toEqual(absent('Blender'));
  }
  expect(await request('blenderChooseExecutable')).toBeNull();
  // Dollar signs and small letters are allowed in a range, so this link passes the check and gets
  // as far as the refusal.
  expect(await request('officeGoToCell', { book: 'b', sheet: 's', range: '$A$1:b20' })).toEqual(
    refusal('Excel не подключён.'),
  );
});

test('signing out takes the account apart first, and is over when that is', async () => {
  const steps: string[] = [];
  // Replaced at once, because a promise runs its executor synchronously; calling it later lets the
  // test choose when leaving is over.
  let finishLeaving = () => {};
  const left = new Promise<void>((resolve) => {
    finishLeaving = resolve;
  });
  const { request } = openProgram({
    seating: {
      leave() {
        steps.push('leave');
        return left;
      },
    },
    serverLink: {
      session: () => ({
        async logout() {
          steps.push('logout');
          throw new Error('The server is gone');
        },
      }),
    },
  });
  // The rejection is noted as a step too, which shows when the request ends.
  const answer = request('authLogout').catch((error: Error) => steps.push(error.message));
  // Lets the pending promise callbacks run, so a request that ended too early would already have
  // left its error in the list.
  await new Promise(setImmediate);
  // Logout has failed by now, yet its error is absent: the request still waits for `left`.
  expect(steps).toEqual(['leave', 'logout']);
  finishLeaving();
  await answer;
  expect(steps).toEqual(['leave', 'logout', 'The server is gone']);
});

test('files are named by text, and only what is asked for is deleted', async () => {
  const calls: unknown[][] = [];
  // Notes its arguments and resolves to undefined, for `list` and `remove` alike.
  const note = async (...given: unknown[]) => void calls.push(given);
  const { request } = openProgram({ accounts: { ready: async () => ({ files: { list: note, remove: note } }) } });
  await request('filesList');
  await request('filesDelete', { fileId: 7, mode: 'all' });
  await request('filesDelete', { fileId: FILE_ID, mode: 'derived' });
  // The number 7 arrives as the text '7', and the unknown mode 'all' becomes 'file', while
  // 'derived' is kept. A list asked for without an argument gets an empty object.
  expect(calls).toEqual([[{}], ['7', 'file'], [FILE_ID, 'derived']]);
});

test('a failure that broke the interface is reported, an ordinary record is not', ({ onTestFinished }) => {
  // Keeps printed records out of the test output; the original is put back even when the test
  // fails.
  const printed = vi.spyOn(console, 'log').mockReturnValue();
  onTestFinished(() => printed.mockRestore());
  const reportFatal = vi.fn();
  const { desktop } = openProgram({ reporting: { reportFatal } });
  const send = (fields: unknown) =>
    desktop.channels.send(IPC_CHANNELS.logRecord, { level: 'error', message: 'No such thread', fields }, INTERFACE);
  send({ source: 'fetch' });
  // The stack of 9000 characters shows that a large field doesn't keep the failure from being
  // reported.
  send({ source: 'react', componentStack: 'x'.repeat(9000) });
  expect(reportFatal.mock.calls).toEqual([['react', new Error('No such thread')]]);
});
