import type { PageTransport } from '../platform/page/page-transport.ts';
import type { NewSession } from '../shared/chat-session.ts';
import type { Credentials } from '../shared/session-state.ts';
import {
  type Answer,
  type Argument,
  IPC_CHANNELS,
  type Payload,
  type PushKey,
  type RequestKey,
  type SendKey,
} from './channels.ts';

export const BRIDGE_GLOBAL = 'orvanta';

/** The page's only way to the main process: one fixed method a channel, arguments brought into shape before sending. */
export function createBridge(transport: PageTransport) {
  const request = <Key extends RequestKey>(key: Key, argument: Argument<Key>) =>
    transport.request(IPC_CHANNELS[key], argument) as Promise<Answer<Key>>;
  const asking =
    <Key extends RequestKey>(key: Key) =>
    (argument: Argument<Key>) =>
      request(key, argument);
  const send = <Key extends SendKey>(key: Key, argument: Argument<Key>) => transport.send(IPC_CHANNELS[key], argument);
  const subscription =
    <Key extends PushKey>(key: Key) =>
    (listener: (payload: Payload<Key>) => void) =>
      transport.subscribe(IPC_CHANNELS[key], (payload) => listener(payload as Payload<Key>));

  return {
    auth: {
      login: ({ email, password }: Credentials) =>
        request('authLogin', { email: String(email), password: String(password) }),
      logout: () => request('authLogout', undefined),
      state: () => request('authState', undefined),
      checkServer: () => request('authCheckServer', undefined),
      onStateChanged: subscription('authStateChanged'),
    },
    chat: {
      ensureEngine: () => request('chatEnsureEngine', undefined),
      engineState: () => request('chatEngineState', undefined),
      onEngineStateChanged: subscription('chatEngineStateChanged'),
      models: () => request('chatModels', undefined),
      createSession: (workingDirectory: string | null, options?: Partial<Pick<NewSession, 'temporary'>>) =>
        request('chatCreateSession', {
          workingDirectory: workingDirectory === null ? null : String(workingDirectory),
          temporary: options?.temporary === true,
        }),
      loadMessages: asking('chatLoadMessages'),
      prompt: asking('chatPrompt'),
      sessionStatus: asking('chatSessionStatus'),
      abort: asking('chatAbort'),
      onEngineEvent: subscription('chatEngineEvent'),
      onEngineResumed: (listener: () => void) => subscription('chatEngineResumed')(() => listener()),
    },
    log: {
      record: ({ level, message, fields }: Argument<'logRecord'>) =>
        send('logRecord', { level: level === 'warn' ? 'warn' : 'error', message: String(message), fields }),
    },
  };
}

export type Bridge = ReturnType<typeof createBridge>;
