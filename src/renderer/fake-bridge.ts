/*
 * Puts an in-memory bridge on `globalThis.orvanta` as soon as it is imported, so that the
 * interface runs without a main process. Its calls answer from the mutable `main`, which tests set
 * beforehand and inspect afterwards. What the main process would send by itself goes through four
 * push channels, to which the bridge's `on…` methods subscribe.
 */
import type { Bridge } from '../bridge/bridge.ts';
import type { ChatResult } from '../shared/chat-result.ts';
import type { EngineMessage } from '../shared/chat-session.ts';
import type { EngineEvent } from '../shared/engine-event.ts';
import type { EngineStatus } from '../shared/engine-state.ts';
import type { PromptRequest } from '../shared/prompt-request.ts';
import type { Credentials, ServerCheck, SessionState, SignInResult } from '../shared/session-state.ts';

const SESSION = { id: 'session-1', directory: '/chats/session-1' };

const SIGNED_OUT: SessionState = {
  authenticated: false,
  persistenceEnabled: true,
  serverOrigin: 'https://orvanta.example.org',
  serverAddressLocked: false,
};

/**
 * The answers before a test changes them: signed out, the engine ready, the session busy, and
 * calls that succeed.
 */
const FRESH = {
  signedIn: false,
  server: { reachable: true, verdict: 'match', notice: null } as ServerCheck,
  signIn: { ok: true } as SignInResult,
  engine: 'ready' as EngineStatus,
  prompt: { ok: true, value: null } as ChatResult<null> | Promise<ChatResult<null>>,
  sessionStatus: { ok: true, value: 'busy' } as ChatResult<'idle' | 'busy'>,
  history: [] as EngineMessage[],
  credentials: null as Credentials | null,
  prompts: [] as PromptRequest[],
  aborts: 0,
};

/**
 * Listeners are called at once, in the order they subscribed; one that subscribes twice is still
 * called once.
 */
function createPush<Payload>() {
  const listeners = new Set<(payload: Payload) => void>();
  return {
    push: (payload: Payload) => {
      for (const listener of listeners) listener(payload);
    },
    subscribe: (listener: (payload: Payload) => void) => {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
}

const sessionState = createPush<SessionState>();
const engineState = createPush<{ status: EngineStatus; reason: string | null }>();
const engineEvent = createPush<EngineEvent>();
const engineResumed = createPush<void>();

/** What the main process would answer, for tests to set; and what it would push. */
export const main = {
  ...FRESH,

  reset(change: Partial<typeof FRESH> = {}) {
    // Later arguments win. The new arrays keep prompts recorded in one test out of the next, since
    // `FRESH` itself holds only one of each. Nothing is pushed and subscribers stay.
    Object.assign(main, FRESH, { prompts: [], history: [] }, change);
  },
  pushSignedIn(signedIn: boolean) {
    // Set first, because `session()` reads it for the state that is pushed.
    main.signedIn = signedIn;
    sessionState.push(session());
  },
  pushEngine(status: EngineStatus) {
    main.engine = status;
    engineState.push({ status, reason: null });
  },
  resumeEngineStream: () => engineResumed.push(),
  event(type: string, properties: EngineEvent['properties'] = {}) {
    engineEvent.push({ id: null, type, sessionID: SESSION.id, directory: null, project: null, properties });
  },
  /** The engine begins an answer whose text then grows by `write`. */
  beginAnswer(id = 'answer-1') {
    // The order in which an answer builds up: busy, the message, then an empty text part for the
    // deltas to extend. The part is named after its message, so `answer-1` grows through
    // `answer-1-text`.
    main.event('session.status', { status: { type: 'busy' } });
    main.event('message.updated', { info: { id, role: 'assistant', time: { created: Date.now() } } });
    main.event('message.part.updated', { part: { id: `${id}-text`, messageID: id, type: 'text', text: '' } });
    return {
      write: (delta: string) => main.event('message.part.delta', { messageID: id, partID: `${id}-text`, delta }),
      finish: () => main.event('session.idle'),
    };
  },
};

/**
 * Built anew at each call, so that it follows `main.signedIn`.
 */
const session = (): SessionState => ({ ...SIGNED_OUT, authenticated: main.signedIn });

const fakeBridge: Bridge = {
  auth: {
    async login(credentials) {
      main.credentials = credentials;
      // Subscribers hear of the new state before the caller has its result; a refused sign-in
      // pushes nothing.
      if (main.signIn.ok) main.pushSignedIn(true);
      return main.signIn;
    },
    async logout() {
      main.pushSignedIn(false);
      return { state: session(), revoked: true };
    },
    state: async () => session(),
    checkServer: async () => main.server,
    onStateChanged: sessionState.subscribe,
  },
  chat: {
    ensureEngine: async () => ({ status: main.engine, reason: null }),
    engineState: async () => ({ status: main.engine, reason: null }),
    onEngineStateChanged: engineState.subscribe,
    models: async () => ({
      ok: true,
      value: [
        {
          id: 'model-1',
          name: 'Model',
          description: null,
          acceptsImage: false,
          acceptsPdf: false,
          capabilitiesVerifiedAt: null,
        },
      ],
    }),
    createSession: async () => ({
      ok: true,
      value: { ...SESSION, workingDirectory: null, resolvedWorkingDirectory: null, title: null },
    }),
    loadMessages: async () => ({ ok: true, value: main.history }),
    async prompt(request) {
      main.prompts.push(request);
      // May be a promise: a test that sets one keeps the prompt pending until it settles it.
      return main.prompt;
    },
    sessionStatus: async () => main.sessionStatus,
    async abort() {
      // Only counted. The engine doesn't fall idle by itself; a test that needs this sends
      // `session.idle`.
      main.aborts += 1;
      return { ok: true, value: null };
    },
    onEngineEvent: engineEvent.subscribe,
    onEngineResumed: engineResumed.subscribe,
  },
  log: { record() {} },
};

globalThis.orvanta = fakeBridge;
