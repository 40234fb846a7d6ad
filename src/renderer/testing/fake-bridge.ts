/*
 * Puts a working bridge on `globalThis.orvanta`, with a fake main process behind it instead of a
 * real one. A request is answered from `main.answers` if the test has put something there, and
 * otherwise from the everyday table, whose entries partly read the mutable fields of `main`. Tests
 * steer the interface by setting those fields, by pushing events, and by looking at which requests
 * arrived. All of it is one shared object per page, so `main.reset` has to run before a test
 * relies on the starting values.
 */
import { createBridge } from '../../bridge/bridge.ts';
import { createFakeMainProcess, type FakeAnswers } from '../../bridge/fake-main-process.ts';
import { EMPTY_BROWSER_THREAD } from '../../shared/browser-thread.ts';
import type { ChatResult } from '../../shared/chat-result.ts';
import type { RelayedEvent } from '../../shared/engine-event.ts';
import type { EngineMessage } from '../../shared/engine-session.ts';
import type { EngineStatus } from '../../shared/engine-state.ts';
import type { ServerCheck, SessionState, SignInResult } from '../../shared/session-state.ts';

/**
 * Created chats and pushed events carry this same id, which is how an event finds the chat that
 * the interface has just opened.
 */
const SESSION = { id: 'session-1', directory: '/chats/session-1' };

const MODEL = {
  id: 'model-1',
  name: 'Model',
  description: null,
  acceptsImage: false,
  acceptsPdf: false,
  capabilitiesVerifiedAt: null,
};

/**
 * Copied onto `main` when the module loads and again at each reset. The prompt's answer may be a
 * promise, so that a test can hold it back and settle it later.
 */
const FRESH = {
  signedIn: false,
  server: { reachable: true, verdict: 'match', notice: null } as ServerCheck,
  signIn: { ok: true } as SignInResult,
  engine: 'ready' as EngineStatus,
  prompt: { ok: true, value: null } as ChatResult<null> | Promise<ChatResult<null>>,
  sessionStatus: { ok: true, value: 'busy' } as ChatResult<'idle' | 'busy'>,
  history: [] as EngineMessage[],
  /** What the engine has asked in this test. */
  asked: [] as RelayedEvent[],
  /** For every other channel, and in place of what stands above. */
  answers: {} as FakeAnswers,
};

const UNAVAILABLE = { state: 'unavailable', registered: false, message: 'Только на Windows.' } as const;

/**
 * The entries are functions, so they read `main` when a request comes in and not when this table
 * is built, at which time `main` doesn't exist yet.
 */
const everyday: FakeAnswers = {
  authLogin() {
    // The new state is pushed before the sign-in itself is answered; a refused sign-in changes
    // nothing and pushes nothing.
    if (main.signIn.ok) main.pushSignedIn(true);
    return main.signIn;
  },
  authLogout() {
    main.pushSignedIn(false);
    return { state: session(), revoked: true };
  },
  authState: () => session(),
  authCheckServer: () => main.server,
  authSignInScreen: () => 'password',
  authRecentServers: () => [session().serverOrigin],
  authNotedEmail: () => '',
  appInfo: () => ({ appVersion: '1.0.0', engineVersion: '1.0.0', contractNotice: null, contractVerdict: 'match' }),
  appReleaseHistory: () => [],
  appLastSeenRelease: () => ({ ok: true, value: null }),
  appMarkReleasesSeen: () => undefined,
  appTheme: () => 'system',
  wordStatus: () => UNAVAILABLE,
  officeStatus: () => UNAVAILABLE,
  blenderStatus: () => ({ state: 'unavailable', enabled: false, message: 'Только на Windows.', verified: false }),
  updateState: () => ({ phase: 'none' }),
  chatEnsureEngine: () => ({ status: main.engine, reason: null }),
  chatEngineState: () => ({ status: main.engine, reason: null }),
  chatModels: () => ({ ok: true, value: [MODEL] }),
  chatSkills: () => ({ ok: true, value: [] }),
  chatSkillPlacements: () => ({ ok: true, value: [] }),
  chatApplySkills: () => ({ ok: true, value: null }),
  chatConvertibleDocuments: () => ({ ok: true, value: ['text/plain'] }),
  apiRequest: () => ({ outcome: 'unreachable' }),
  chatListSessions: () => ({ ok: true, value: [] }),
  chatListThreads: () => ({
    ok: true,
    value: { items: [], next_cursor: null, onServer: [], deleting: [], parked: [], waiting: [] },
  }),
  chatThreadGroups: () => ({ ok: true, value: [] }),
  chatProbeThread: () => ({ ok: false, reason: 'unreachable' }),
  chatPatchThread: () => ({ ok: true, value: { state: 'applied' } }),
  chatDeviceId: () => 'this-device',
  chatCreateSession: () => ({
    ok: true,
    value: { ...SESSION, workingDirectory: null, resolvedWorkingDirectory: null, title: null },
  }),
  chatLoadMessages: () => ({ ok: true, value: main.history }),
  chatEarlierVariant: () => ({ ok: true, value: null }),
  chatUnsentTexts: () => ({ ok: true, value: {} }),
  chatNoteUnsentText: () => true,
  chatCanTranscribe: () => ({ ok: true, value: true }),
  chatKeptRecordings: () => ({ ok: true, value: [] }),
  chatKeepRecording: () => true,
  chatForgetRecording: () => undefined,
  chatPrompt: () => main.prompt,
  // Worked out anew at each request from the recorded events and the recorded replies, so a reply
  // needs no bookkeeping of its own.
  chatPendingPermissions: () => ({ ok: true, value: main.asked.filter(isPending) }),
  chatSessionStatus: () => main.sessionStatus,
  chatCompaction: () => 'idle',
  chatContextBreakdown: () => null,
  chatAbort() {
    // Later status requests must agree that the turn has stopped.
    main.sessionStatus = { ok: true, value: 'idle' };
    return { ok: true, value: null };
  },
  chatDeleteSession: () => ({ ok: true, value: null }),
  chatTablesWaitStatus: () => null,
  chatTakeTaskOpen: () => null,
  chatReportActiveTurns: () => undefined,
  chatArtifacts: () => ({ ok: true, value: [] }),
  chatArtifactHead: () => ({ ok: false, reason: 'unreachable' }),
  chatArtifactVersion: () => ({ ok: false, reason: 'unreachable' }),
  chatArtifactVersions: () => ({ ok: false, reason: 'unreachable' }),
  chatTaskBoard: () => ({ scheduled: [] }),
  chatScheduledTasks: () => [],
  filesList: () => ({ ok: true, value: [] }),
  chatPermissionShown: () => undefined,
  chatReplyPermission: () => ({ ok: true, value: null }),
  browserThread: () => EMPTY_BROWSER_THREAD,
  browserReads: () => ({ revision: 0, everyThread: false, threads: {} }),
  browserPlace: () => null,
  browserAgentMode: () => null,
  browserInput: () => null,
  browserRecentSites: () => [],
};

/**
 * The lookup happens per request, so a test may change `main.answers` midway. It also has to be a
 * closure: `main` is built below out of the `push` and `received` that this call returns.
 */
const { transport, calls, received, push } = createFakeMainProcess({
  answerTo: (key) => main.answers[key] ?? everyday[key],
});

/** What the main process would answer, for tests to set; what it would push; and what has reached it. */
export const main = {
  ...FRESH,
  push,
  received,

  // Takes the fields that should differ from the starting values: `reset({ signedIn: true })`
  // leaves the engine ready and the history empty.
  reset(change: Partial<typeof FRESH> = {}) {
    // Emptied in place, since the array belongs to the fake main process and a new one here would
    // not reach it.
    calls.length = 0;
    // Later sources win. The lists are new ones because `event` pushes into `asked`, which would
    // otherwise fill the list in `FRESH` and leak into the next test. `answers` is copied last, so
    // that a test adding to it changes neither `FRESH` nor the object it passed.
    Object.assign(main, FRESH, { history: [], asked: [] }, change, { answers: { ...change.answers } });
  },
  pushSignedIn(signedIn: boolean) {
    // Set before the push, because `session()` reads this field.
    main.signedIn = signedIn;
    push('authStateChanged', session());
  },
  pushEngine(status: EngineStatus) {
    // Keeps later requests for the engine's state in step with what is pushed.
    main.engine = status;
    push('chatEngineStateChanged', { status, reason: null });
  },
  resumeEngineStream: () => push('chatEngineResumed'),
  event(type: string, properties: RelayedEvent['properties'] = {}) {
    const event = { type, sessionID: SESSION.id, directory: null, properties };
    // Questions and permissions stay on record, so that an interface which asks for pending ones
    // later still gets them.
    if (type.endsWith('.asked')) main.asked.push(event);
    push('chatEngineEvent', event);
  },
  /** The engine begins an answer whose text then grows by `write`. */
  beginAnswer(id = 'answer-1') {
    // The order matters: the turn becomes busy, the message appears, then its empty text part, and
    // only then is there something for the deltas to grow. With the default id they go to the part
    // `answer-1-text`.
    main.event('session.status', { status: { type: 'busy' } });
    main.event('message.updated', { info: { id, role: 'assistant', time: { created: Date.now() } } });
    main.event('message.part.updated', { part: { id: `${id}-text`, messageID: id, type: 'text', text: '' } });
    return {
      write: (delta: string) => main.event('message.part.delta', { messageID: id, partID: `${id}-text`, delta }),
      finish: () => main.event('session.idle'),
    };
  },

  // Getters, so each reading counts the requests that have arrived by then.
  get prompts() {
    return received('chatPrompt');
  },
  get aborts() {
    return received('chatAbort').length;
  },
  get credentials() {
    // The latest sign-in attempt, or null if there has been none since the reset.
    return received('authLogin').at(-1) ?? null;
  },
};

/**
 * Permissions and questions are answered over different channels under different field names, so
 * the id is sought among both. With `p1` and `p2` asked and `p1` replied to, only `p2` is pending.
 */
function isPending({ properties: { id } }: RelayedEvent): boolean {
  const answered = [
    ...received('chatReplyPermission').map(({ permissionID }) => permissionID),
    ...received('chatReplyQuestion').map(({ requestID }) => requestID),
  ];
  return !answered.some((known) => known === id);
}

/**
 * Built at each call, so it reflects the sign-in state of that moment.
 */
const session = (): SessionState => ({
  authenticated: main.signedIn,
  persistenceEnabled: true,
  serverOrigin: 'https://orvanta.example.org',
  serverAddressLocked: false,
});

// Runs on import: whoever imports `main` has the bridge in place as well.
globalThis.orvanta = createBridge(transport);
