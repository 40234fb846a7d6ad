import type { BoxReply } from '../../../shared/box-reply.ts';
import type { ServerAddress } from '../../../shared/server-address.ts';
import type { AdminRequest, BridgeOperation } from '../../../shared/server-requests.ts';
import type {
  Credentials,
  HandshakeVerdict,
  ServerSwitch,
  SessionState,
  SignInResult,
  SignInScreen,
  SignOutResult,
} from '../../../shared/session-state.ts';

/** What the main process reads for itself; the interface page may not ask for it. */
type MainOperation = 'models' | 'transcriptionModels' | 'clientConfig';

export type NamedRead = BridgeOperation | MainOperation;

export const NAMED_READS: Readonly<Record<NamedRead, string>> = {
  me: '/v1/me',
  connectors: '/v1/connectors',
  presets: '/v1/presets',
  toolDecisions: '/v1/connectors/tool-decisions',
  models: '/v1/models',
  transcriptionModels: '/v1/models?kind=transcription',
  clientConfig: '/v1/client-config',
};

/** One connection's session, and the requests made in the signed-in person's name. */
export interface ServerSession {
  address(): ServerAddress;
  getToken(): string | null;
  state(): SessionState;
  /** The session is gone here as soon as this returns; the promise waits for the server to end it too. */
  logout(): Promise<SignOutResult>;
  request(name: NamedRead): Promise<BoxReply>;
  admin(request: AdminRequest): Promise<BoxReply>;
  get(path: string, timeoutMs: number, signal?: AbortSignal): Promise<BoxReply>;
  post(path: string, timeoutMs: number): Promise<BoxReply>;
  put(path: string, body: unknown, timeoutMs: number): Promise<BoxReply>;
  remove(path: string, timeoutMs: number): Promise<BoxReply>;
  postForm(path: string, form: FormData, timeoutMs: number): Promise<BoxReply>;
  postBytes(
    path: string,
    bytes: Uint8Array,
    headers: Readonly<Record<string, string>>,
    timeoutMs: number,
    signal?: AbortSignal,
  ): Promise<BoxReply>;
}

export interface HandshakeRecord {
  readonly verdict: HandshakeVerdict;
  readonly box: number | null;
  readonly app: number;
  readonly message: string | null;
}

/** Remembers what contract the server speaks. */
export interface HandshakeKeeper {
  /** What is known, without a request. */
  current(): HandshakeRecord | null;
  /** Asks again when the last answer is too old. */
  read(): Promise<HandshakeRecord | null>;
  refresh(): Promise<void>;
}

/** The program's connection to the organisation's server, whose address can change. */
export interface ServerLink {
  session(): ServerSession;
  handshake(): HandshakeKeeper;
  login(credentials: Credentials): Promise<SignInResult>;
  signInScreen(): Promise<SignInScreen>;
  signInWithBrowser(): Promise<SignInResult>;
  cancelBrowserSignIn(): void;
  switchTo(address: string): Promise<ServerSwitch>;
}
