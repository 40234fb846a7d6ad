import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo, Socket } from 'node:net';
import { messageOf } from '../../../shared/message-of.ts';
import type { Logger } from '../../log/logger.ts';
import { ownHosts, sameSecret } from '../../loopback/loopback-callers.ts';
import {
  answerJson,
  type LoopbackEndpoint,
  type Route,
  TOKEN_SECRET_HEADER,
} from '../../loopback/loopback-endpoint.ts';
import { createGatewayRelay, type GatewayRelayDeps } from '../gateway/gateway-relay.ts';

const LOOPBACK_HOST = '127.0.0.1';
const EPHEMERAL_PORT = 0;
const IDLE_CONNECTION_MS = 600_000;

type AddressName = Extract<keyof LoopbackEndpoint, 'url' | `${string}Url`>;
type SecretName = Extract<keyof LoopbackEndpoint, 'secret' | `${string}Secret`>;
type Secrets = Readonly<Record<SecretName, string>>;
type ToolRouteName = 'browser' | 'artifact' | 'library' | 'kernel' | 'tasks' | 'context' | 'skills';
type RouteName = 'token' | 'gateway' | 'hub' | ToolRouteName;
type Routes<Name extends string> = Readonly<Partial<Record<Name, Route | undefined>>>;

/** Routes that aren't given answer 404. */
export interface TokenEndpointDeps extends GatewayRelayDeps, Routes<ToolRouteName | 'hub'> {
  /** Told of each fault of the hub's route. */
  onHubFailure?(text: string): void;
}

interface Door {
  readonly path: string;
  readonly address: AddressName;
  readonly secret: SecretName;
  /** The `Origin` that a request may carry. Browsers send the page's; the engine has no reason to send any. */
  readonly origin: 'none' | 'own';
  readonly route: RouteName;
}

const DOORS: readonly Door[] = [
  { path: '/token', address: 'url', secret: 'secret', origin: 'own', route: 'token' },
  { path: '/mcp', address: 'mcpUrl', secret: 'mcpSecret', origin: 'own', route: 'gateway' },
  { path: '/hub', address: 'hubUrl', secret: 'hubSecret', origin: 'none', route: 'hub' },
  { path: '/browser', address: 'browserUrl', secret: 'browserSecret', origin: 'none', route: 'browser' },
  { path: '/artifact', address: 'artifactUrl', secret: 'browserSecret', origin: 'none', route: 'artifact' },
  { path: '/library', address: 'libraryUrl', secret: 'browserSecret', origin: 'none', route: 'library' },
  { path: '/kernel', address: 'kernelUrl', secret: 'browserSecret', origin: 'none', route: 'kernel' },
  { path: '/tasks', address: 'tasksUrl', secret: 'browserSecret', origin: 'none', route: 'tasks' },
  { path: '/context', address: 'contextUrl', secret: 'browserSecret', origin: 'none', route: 'context' },
  { path: '/skills-policy', address: 'skillsUrl', secret: 'browserSecret', origin: 'none', route: 'skills' },
];

/** Opens an account's endpoint, with secrets and a port of its own. Rejects when it can't listen. */
export async function startTokenEndpoint(deps: TokenEndpointDeps): Promise<LoopbackEndpoint> {
  const { log, onRefusal, onHubFailure } = deps;
  const secrets: Secrets = {
    secret: newSecret(),
    mcpSecret: newSecret(),
    hubSecret: newSecret(),
    browserSecret: newSecret(),
  };
  const gateway = createGatewayRelay(deps);
  const routes: Routes<RouteName> = {
    ...deps,
    token: tokenRoute(deps.getToken),
    gateway,
    hub: deps.hub && watchHubStreams(deps.hub, log),
  };

  const tellFault = ({ route, path }: Door, error: unknown) => {
    const fault = error instanceof Error ? error.constructor.name : 'unknown';
    if (route === 'gateway') onRefusal?.(`relay_failed: ${fault}`);
    else if (route === 'hub') onHubFailure?.(`hub_failed: ${fault}`);
    else log?.warn('Loopback plugin route failed', { path, error: fault });
  };

  const answer = async (request: IncomingMessage, response: ServerResponse) => {
    const door = admit(request, secrets);
    if (typeof door === 'number') return answerJson(response, door);
    const route = routes[door.route];
    if (!route) return answerJson(response, 404);
    try {
      await route.handle(request, response);
    } catch (error) {
      tellFault(door, error);
      if (!response.headersSent) answerJson(response, 503);
      else if (!response.writableEnded) response.end();
    }
  };

  const server = createServer({ keepAliveTimeout: IDLE_CONNECTION_MS });
  answerClientErrors(server, log);
  server.on('request', (request, response) => void answer(request, response));
  server.listen(EPHEMERAL_PORT, LOOPBACK_HOST);
  await once(server, 'listening');
  // A connection that can't be taken, for want of file handles for example, ends no other.
  server.on('error', (error) => log?.warn(`Loopback endpoint lost a connection: ${messageOf(error)}`));

  const { port } = server.address() as AddressInfo;
  const addresses = DOORS.map(({ address, path }) => [address, `http://${LOOPBACK_HOST}:${port}${path}`]);
  return {
    ...(Object.fromEntries(addresses) as Record<AddressName, string>),
    ...secrets,
    close() {
      gateway.dispose();
      const closed = new Promise<void>((resolve) => server.close(() => resolve()));
      server.closeAllConnections();
      return closed;
    },
  };
}

const SECRET_BYTES = 32;

function newSecret(): string {
  return randomBytes(SECRET_BYTES).toString('hex');
}

/** The door that a request may take, or the status that it gets instead. Only who has a secret learns which paths exist. */
function admit(request: IncomingMessage, secrets: Secrets): Door | 403 | 404 {
  const { url = '', headers } = request;
  const secret = presentedSecret(request, secrets);
  const hosts = ownHosts(request);
  if (!secret || !hosts.includes(headers.host ?? '')) return 403;
  const door = DOORS.find(({ path }) => path === url.split('?', 1)[0]);
  if (!door) return 404;
  const origins = door.origin === 'own' ? hosts.map((host) => `http://${host}`) : [];
  const fromPage = headers.origin !== undefined && !origins.includes(headers.origin);
  return door.secret === secret && !fromPage ? door : 403;
}

/** The name of the secret that a request came with. It is compared with each, so the time tells nothing of any. */
function presentedSecret({ headers }: IncomingMessage, secrets: Secrets): SecretName | undefined {
  // Sent twice, the header reads as both values in one, and fits none.
  const presented = String(headers[TOKEN_SECRET_HEADER] ?? '');
  const names = Object.keys(secrets) as SecretName[];
  return names.filter((name) => sameSecret(presented, secrets[name]))[0];
}

function tokenRoute(getToken: () => string | null): Route {
  return {
    async handle({ method }, response) {
      if (method === 'GET') answerJson(response, 200, { token: getToken() });
      else answerJson(response, 405);
    },
  };
}

const CLIENT_ERROR_STATUS: Readonly<Record<string, string>> = {
  HPE_HEADER_OVERFLOW: '431 Request Header Fields Too Large',
  ERR_HTTP_REQUEST_TIMEOUT: '408 Request Timeout',
};
const ANY_OTHER_STATUS = '400 Bad Request';
const RESET_BY_PEER = 'ECONNRESET';

/** Tells a client whose request breaks the rules of HTTP, but never in the middle of an answer to it. */
function answerClientErrors(server: Server, log: Logger | undefined): void {
  const answersInProgress = new WeakMap<object, number>();
  const countAnswer = (connection: object, change: number) =>
    answersInProgress.set(connection, (answersInProgress.get(connection) ?? 0) + change);

  server.on('request', ({ socket }, response) => {
    countAnswer(socket, 1);
    response.once('close', () => countAnswer(socket, -1));
  });
  server.on('clientError', (error: NodeJS.ErrnoException, socket: Socket) => {
    const code = error.code ?? error.name;
    const midAnswer = (answersInProgress.get(socket) ?? 0) > 0;
    log?.[code === RESET_BY_PEER ? 'info' : 'warn']('Loopback client error', { code, midAnswer });
    if (midAnswer || code === RESET_BY_PEER || !socket.writable) socket.destroy();
    else socket.end(`HTTP/1.1 ${CLIENT_ERROR_STATUS[code] ?? ANY_OTHER_STATUS}\r\nConnection: close\r\n\r\n`);
  });
}

/** The hub's route, noting each answer that was cut off: an open event stream ends that way, any other answer shouldn't. */
function watchHubStreams(hub: Route, log: Logger | undefined): Route {
  return {
    handle(request, response) {
      const { method } = request;
      const arrivedMs = performance.now();
      response.once('close', () => {
        if (response.writableFinished) return;
        const fields = { method, ms: Math.round(performance.now() - arrivedMs), headersSent: response.headersSent };
        if (method === 'GET') log?.info('Loopback hub stream closed', fields);
        else log?.warn('Loopback hub connection closed before the answer', fields);
      });
      return hub.handle(request, response);
    },
  };
}
