import type { CatalogModel } from '../shared/catalog-model.ts';
import type { ChatResult } from '../shared/chat-result.ts';
import type { CreatedSession, EngineMessage, NewSession, SessionRef } from '../shared/chat-session.ts';
import type { EngineEvent } from '../shared/engine-event.ts';
import type { PublicEngineState } from '../shared/engine-state.ts';
import type { InterfaceLogRecord } from '../shared/interface-log-record.ts';
import type { PromptRequest } from '../shared/prompt-request.ts';
import type { Credentials, ServerCheck, SessionState, SignInResult, SignOutResult } from '../shared/session-state.ts';

interface Request<Argument, Answer> {
  readonly kind: 'request';
  readonly argument: Argument;
  readonly answer: Answer;
}

interface Send<Argument> {
  readonly kind: 'send';
  readonly argument: Argument;
}

interface Push<Payload> {
  readonly kind: 'push';
  readonly payload: Payload;
}

/** What each channel carries: the handlers of the main process and the bridge's methods are both typed by it. */
export interface ChannelTypes {
  authLogin: Request<Credentials, SignInResult>;
  authLogout: Request<void, SignOutResult>;
  authState: Request<void, SessionState>;
  authCheckServer: Request<void, ServerCheck>;
  authStateChanged: Push<SessionState>;

  chatEnsureEngine: Request<void, PublicEngineState>;
  chatEngineState: Request<void, PublicEngineState>;
  chatEngineStateChanged: Push<PublicEngineState>;
  chatModels: Request<void, ChatResult<readonly CatalogModel[]>>;
  chatCreateSession: Request<NewSession, ChatResult<CreatedSession>>;
  chatLoadMessages: Request<SessionRef, ChatResult<readonly EngineMessage[]>>;
  chatPrompt: Request<PromptRequest, ChatResult<null>>;
  chatSessionStatus: Request<SessionRef, ChatResult<'idle' | 'busy'>>;
  chatAbort: Request<SessionRef, ChatResult<null>>;
  chatEngineEvent: Push<EngineEvent>;
  chatEngineResumed: Push<void>;

  logRecord: Send<InterfaceLogRecord>;
}

export type ChannelKey = keyof ChannelTypes;

type KeysOf<Kind> = { [Key in ChannelKey]: ChannelTypes[Key] extends { kind: Kind } ? Key : never }[ChannelKey];

export type RequestKey = KeysOf<'request'>;
export type SendKey = KeysOf<'send'>;
export type PushKey = KeysOf<'push'>;

export type Argument<Key extends RequestKey | SendKey> = ChannelTypes[Key]['argument'];
export type Answer<Key extends RequestKey> = ChannelTypes[Key]['answer'];
export type Payload<Key extends PushKey> = ChannelTypes[Key]['payload'];

/** Every channel name of the program; none is spelled anywhere else. */
export const IPC_CHANNELS: Readonly<Record<ChannelKey, string>> = {
  authLogin: 'orvanta:auth:login',
  authLogout: 'orvanta:auth:logout',
  authState: 'orvanta:auth:state',
  authCheckServer: 'orvanta:auth:check-server',
  authStateChanged: 'orvanta:auth:state-changed',

  chatEnsureEngine: 'orvanta:chat:ensure-engine',
  chatEngineState: 'orvanta:chat:engine-state',
  chatEngineStateChanged: 'orvanta:chat:engine-state-changed',
  chatModels: 'orvanta:chat:models',
  chatCreateSession: 'orvanta:chat:create-session',
  chatLoadMessages: 'orvanta:chat:load-messages',
  chatPrompt: 'orvanta:chat:prompt',
  chatSessionStatus: 'orvanta:chat:session-status',
  chatAbort: 'orvanta:chat:abort',
  chatEngineEvent: 'orvanta:chat:engine-event',
  chatEngineResumed: 'orvanta:chat:engine-resumed',

  logRecord: 'orvanta:log:record',
};
