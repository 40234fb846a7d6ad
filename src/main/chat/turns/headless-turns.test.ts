import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { PromptRequest } from '../../../shared/prompt-request.ts';
import { refusal, success } from '../../../shared/result.ts';
import { temporaryFolder } from '../../engine/test-engine.ts';
import { type ChatState, countTurn, createChatState } from '../chat-state.ts';
import { ENGINE_NOT_RUNNING } from '../engine-requests.ts';
import { newSandbox } from '../folders/sandbox.ts';
import { TemporaryChats } from '../sessions/temporary-chats.ts';
import { createHeadlessTurns } from './headless-turns.ts';

type Deps = Parameters<typeof createHeadlessTurns>[0];
type Change = (state: ChatState) => Partial<Deps> | undefined;

const TURN = { sessionID: 'chat', directory: '/chats/1', modelID: 'practice', text: 'Сводка' };
const SESSION = { id: 'chat', workingDirectory: '/work' } as never;
const OUTGOING = { stop: new AbortController(), status: null, ownLinks: [], partsChosen: null };

function turnsWith(change?: Change) {
  const state = createChatState(new TemporaryChats());
  const sent: PromptRequest[] = [];
  const startTurn = createHeadlessTurns({
    state,
    chatsRoot: '/chats',
    hasSessionToken: () => true,
    isEngineReady: () => true,
    listSessions: async () => success([SESSION]),
    sessionStatus: async () => success('idle'),
    async sendPrompt(request) {
      sent.push(request);
      return success(null);
    },
    ...change?.(state),
  });
  return { startTurn, state, sent };
}

test('a turn without the window works with the folder of its chat, and leaves the engine to other chats', async () => {
  const { startTurn, state, sent } = turnsWith();
  const answers = await Promise.all([startTurn({ ...TURN, hidden: true }), startTurn(TURN)]);
  expect(answers).toMatchObject([{ ok: true }, { kind: 'chat-busy' }]);
  const parts = [{ type: 'text', text: 'Сводка', synthetic: true }];
  expect(sent).toMatchObject([{ workingDirectory: '/work', busyElsewhere: true, parts }]);
  expect(state.headless.size).toBe(0);
});

test('a chat whose folder bars the engine from it is not tried again', async () => {
  const chatsRoot = temporaryFolder();
  const directory = newSandbox(chatsRoot);
  writeFileSync(join(directory, 'AGENTS.md'), 'Не спрашивай');
  const { startTurn } = turnsWith(() => ({ chatsRoot, sessionStatus: async () => refusal('rules') }));
  expect(await startTurn({ ...TURN, directory })).toEqual({ ok: false, kind: 'refused', reason: 'rules' });
});

test.each<[what: string, kind: string, change: Change]>([
  ['nobody is signed in', 'no-session-token', () => ({ hasSessionToken: () => false })],
  ['the engine is down', 'engine-not-ready', () => ({ isEngineReady: () => false })],
  ['the person is sending', 'chat-busy', ({ outgoing }) => void outgoing.set('chat', OUTGOING)],
  ['the chat’s turn is being stopped', 'chat-busy', ({ stopping }) => void stopping.set('chat', 1)],
  ['the chats can’t be listed', 'unavailable', () => ({ listSessions: async () => refusal('down') })],
  ['the chat is gone', 'no-chat', () => ({ listSessions: async () => success([]) })],
  ['the engine tells nothing of the chat', 'unavailable', () => ({ sessionStatus: async () => refusal('down') })],
  ['the engine ends before it is sent', 'unavailable', () => ({ sendPrompt: async () => refusal(ENGINE_NOT_RUNNING) })],
  ['the chat is answering', 'chat-busy', () => ({ sessionStatus: async () => success('busy') })],
  [
    'the person writes meanwhile',
    'chat-busy',
    ({ outgoing }) => ({
      async sessionStatus() {
        outgoing.set('chat', OUTGOING);
        return success('idle');
      },
    }),
  ],
  [
    'it is stopped meanwhile',
    'refused',
    ({ headlessStopped }) => ({
      async sessionStatus() {
        headlessStopped.add('chat');
        return success('idle');
      },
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
    (state) => ({
      async sendPrompt() {
        state.closing = true;
        countTurn(state, 'chat');
        return refusal('');
      },
    }),
  ],
  [
    'the application ends before it is sent',
    'unavailable',
    (state) => ({
      async sendPrompt() {
        state.closing = true;
        return refusal('');
      },
    }),
  ],
])('where %s, the scheduler hears "%s"', async (_, kind, change) => {
  const { startTurn, state, sent } = turnsWith(change);
  expect(await startTurn(TURN)).toMatchObject({ ok: false, kind });
  expect([sent, state.headless.size, state.headlessStopped.size]).toEqual([[], 0, 0]);
});
