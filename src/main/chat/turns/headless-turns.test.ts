/*
 * Drives headless turns against test turns and replaceable dependencies, and checks which kind of
 * refusal each obstacle yields. The setup by itself lets a turn go out; a Change then swaps a
 * dependency or acts on the shared turns, before the start or in the middle of it. A refused turn
 * must send nothing and leave no turn behind, or the chat would stay busy.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { ChatResult } from '../../../shared/chat-result.ts';
import type { PromptRequest } from '../../../shared/prompt-request.ts';
import { refusal, success } from '../../../shared/result.ts';
import { temporaryFolder } from '../../engine/test-engine.ts';
import { ENGINE_NOT_RUNNING } from '../engine-requests.ts';
import { newSandbox } from '../folders/sandbox.ts';
import { createHeadlessTurns } from './headless-turns.ts';
import { createTestTurns } from './test-turns.ts';
import type { TurnsUnderWay } from './turns-under-way.ts';

type Deps = Parameters<typeof createHeadlessTurns>[0];

interface Meanwhile {
  readonly turns: TurnsUnderWay;
  /** The person sends a message in the chat. */
  write(): void;
  /** What the engine tells of its chats; the test may do something while it is asked. */
  answer(statuses: () => ChatResult<unknown>): void;
}
/**
 * Runs while the setup is built, before startTurn is called. What it returns replaces the
 * defaults; a row that only acts on the turns returns undefined, which spreads to nothing.
 */
type Change = (meanwhile: Meanwhile) => Partial<Deps> | undefined;

const TURN = { sessionID: 'chat', directory: '/chats/1', modelID: 'practice', text: 'Сводка' };
const SESSION = { id: 'chat', workingDirectory: '/work' } as never;
const IDLE = success({});
const NEVER = new Promise<never>(() => {});

function turnsWith(change?: Change) {
  let statuses = (): ChatResult<unknown> => IDLE;
  const turns = createTestTurns(() => statuses());
  const sent: PromptRequest[] = [];
  const written: ReturnType<typeof turns.begin>[] = [];
  const startTurn = createHeadlessTurns({
    turns,
    chatsRoot: '/chats',
    hasSessionToken: () => true,
    isEngineReady: () => true,
    listSessions: async () => success([SESSION]),
    async sendPrompt(request) {
      sent.push(request);
      return success(null);
    },
    ...change?.({
      turns,
      // The turn is kept open so that it still blocks the chat; left ends it later.
      write: () => void written.push(turns.begin('chat')),
      answer(other) {
        statuses = other;
      },
    }),
  });
  /** What is left of the turns that weren't the person's. */
  const left = () => {
    // The person's turns are ended first, so anything that latest still finds was left by the
    // headless turn.
    for (const turn of written) turn.end();
    return turns.latest('chat');
  };
  return { startTurn, sent, left };
}

test('a turn without the window works with the folder of its chat, and leaves the engine to other chats', async () => {
  const { startTurn, sent, left } = turnsWith();
  // Both calls run up to beginIfFree before either waits, so the first holds the chat and the
  // second is turned away.
  const answers = await Promise.all([startTurn({ ...TURN, hidden: true }), startTurn(TURN)]);
  expect(answers).toMatchObject([{ ok: true }, { kind: 'chat-busy' }]);
  const parts = [{ type: 'text', text: 'Сводка', synthetic: true }];
  expect(sent).toMatchObject([{ workingDirectory: '/work', busyElsewhere: true, parts }]);
  expect(left()).toBeNull();
});

test('a chat whose folder bars the engine from it is not tried again', async () => {
  const chatsRoot = temporaryFolder();
  const directory = newSandbox(chatsRoot);
  writeFileSync(join(directory, 'AGENTS.md'), 'Не спрашивай');
  const { startTurn } = turnsWith(({ answer }) => {
    // The rules file is looked for only after the status request has failed, and it turns what
    // would be unavailable into refused, which isn't among the passing refusals.
    answer(() => refusal('rules'));
    return { chatsRoot };
  });
  expect(await startTurn({ ...TURN, directory })).toEqual({ ok: false, kind: 'refused', reason: 'rules' });
});

test.each<[what: string, kind: string, change: Change]>([
  ['nobody is signed in', 'no-session-token', () => ({ hasSessionToken: () => false })],
  ['the engine is down', 'engine-not-ready', () => ({ isEngineReady: () => false })],
  ['the person is sending', 'chat-busy', ({ write }) => void write()],
  ['the chat’s turn is being stopped', 'chat-busy', ({ turns }) => void turns.abortUntilIdle(TURN)],
  ['the chat is being summed up', 'chat-busy', ({ turns }) => void turns.duringCompaction('chat', () => NEVER)],
  ['the chats can’t be listed', 'unavailable', () => ({ listSessions: async () => refusal('down') })],
  ['the chat is gone', 'no-chat', () => ({ listSessions: async () => success([]) })],
  ['the engine tells nothing of the chat', 'unavailable', ({ answer }) => void answer(() => refusal('down'))],
  ['the engine ends before it is sent', 'unavailable', () => ({ sendPrompt: async () => refusal(ENGINE_NOT_RUNNING) })],
  [
    'the engine ends before it is sent, and after the person’s message',
    'unavailable',
    ({ turns }) => ({
      async sendPrompt() {
        const written = turns.begin('chat');
        // Hands over the person's turn, not the headless one, whose isHandedOver stays false; the
        // result is still unavailable.
        written.handOver();
        written.end();
        return refusal(ENGINE_NOT_RUNNING);
      },
    }),
  ],
  ['the chat is answering', 'chat-busy', ({ answer }) => void answer(() => success({ chat: { type: 'busy' } }))],
  [
    'the person writes meanwhile',
    'chat-busy',
    ({ answer, write }) =>
      void answer(() => {
        // Comes after beginIfFree has let the turn in, so it is left to isStillFree to notice it.
        write();
        return IDLE;
      }),
  ],
  [
    'it is stopped meanwhile',
    'refused',
    ({ answer, turns }) =>
      void answer(() => {
        // Raises the turn's stop signal while the chat is still free, so it is refused just before
        // sendPrompt.
        turns.stopSending('chat');
        return IDLE;
      }),
  ],
  [
    'another chat keeps the engine',
    'engine-busy',
    () => ({ sendPrompt: async () => ({ ...refusal(''), engineBusy: true }) }),
  ],
  [
    'the folder needs consent',
    'needs-consent',
    () => ({ sendPrompt: async () => ({ ...refusal(''), consent: { directory: '', weakenings: [], state: '' } }) }),
  ],
  ['the message is refused', 'refused', () => ({ sendPrompt: async () => refusal('') })],
  [
    'the application ends while the engine takes it',
    'refused',
    ({ turns }) => ({
      async sendPrompt(_, turn) {
        // Once handed over, the engine may have the message, and a later try could send it twice:
        // hence refused, not unavailable.
        turn.handOver();
        turns.stopOutgoing();
        return refusal('');
      },
    }),
  ],
  [
    'the application ends before it is sent',
    'unavailable',
    ({ turns }) => ({
      async sendPrompt() {
        turns.stopOutgoing();
        return refusal('');
      },
    }),
  ],
])('where %s, the scheduler hears "%s"', async (_, kind, change) => {
  const { startTurn, sent, left } = turnsWith(change);
  expect(await startTurn(TURN)).toMatchObject({ ok: false, kind });
  // Rows with their own sendPrompt bypass the recorder; for the others an empty sent shows that
  // nothing went out.
  expect([sent, left()]).toEqual([[], null]);
});
