/*
 * Speaks the hub's side of the protocol on one driver's socket. The first request must be a hello
 * that passes all checks; only then is the driver attached to the registry, its documents opened
 * and the handshake timer cleared. After that, requests and notifications keep the registry up to
 * date, and the end of the connection detaches the driver. Two variables hold the state: driverId
 * is null until the hello is accepted, and wasRefused marks a connection that is only waiting to
 * be closed.
 */
import type { Socket } from 'node:net';
import {
  DRIVER_PROFILES,
  DRIVER_PROTOCOL,
  type DriverProfile,
  documentKeySchema,
  documentSchema,
  HELLO_UNSUPPORTED_PROFILE,
  HELLO_UNSUPPORTED_PROTOCOL,
  HELLO_VERSION_MISMATCH,
  type Hello,
  type HelloResult,
  helloSchema,
  RPC_INVALID_PARAMS,
  RPC_METHOD_NOT_FOUND,
} from '../../../contract/document-driver.ts';
import type { JsonObject } from '../../../contract/json-object.ts';
import { RpcError } from '../../../contract/rpc-error.ts';
import type { Logger } from '../../log/logger.ts';
import type { DocumentRegistry, RequestChannel } from './document-registry.ts';
import { createJsonRpcPeer, type JsonRpcPeer, RpcTimeoutError } from './json-rpc-peer.ts';

/** How long a refused driver can still read why. */
const REFUSAL_LINGER_MS = 1000;

export interface DriverConnectionDeps {
  readonly registry: DocumentRegistry;
  readonly hubVersion: string;
  readonly handshakeTimeoutMs: number;
  readonly logger: Logger | undefined;
  /**
   * A function, because it is asked when the connection ends, long after these deps were put
   * together.
   */
  readonly isStopping: () => boolean;
  /**
   * Called once the hello is accepted; a refused driver doesn't get this far.
   */
  onGreeted(): void;
  onRefusal?(reason: string, data: JsonObject): void;
}

/** Takes a driver's hello, then what it tells of its documents, until it goes. */
export function serveDriver(socket: Socket, deps: DriverConnectionDeps): void {
  const { registry, hubVersion, logger, isStopping } = deps;
  const peer = createJsonRpcPeer(socket);
  let driverId: string | null = null;
  let wasRefused = false;

  const handshakeTimer = setTimeout(() => {
    logger?.warn('Document driver did not say hello in time');
    peer.destroy('handshake_timeout');
  }, deps.handshakeTimeoutMs);

  /** The answer still goes out. */
  const answerLast = (reason: string, message: string): never => {
    // Put off by setImmediate, since the throw below is what becomes the error answer: destroying
    // the peer right here would cut it off.
    setImmediate(() => peer.destroy(reason));
    throw new RpcError(RPC_METHOD_NOT_FOUND, message);
  };

  function greet(params: unknown): HelloResult {
    // Throws before anything is registered, so a refused driver leaves no trace in the registry.
    const hello = readHello(params, hubVersion);
    const { driver, profile, capabilities, documents } = hello;
    // The fields are passed as a function because driverId is still null here and is set two lines
    // further down.
    const channel = loggedChannel(peer, logger, () => ({ driverId, driverType: driver.type }));
    const id = registry.attach({ ...driver, profile, capabilities }, channel);
    // From here on the handlers below treat the driver as greeted.
    driverId = id;
    const opened = documents.map((document) => ({ key: document.key, documentId: registry.open(id, document) }));
    logger?.info('Document driver connected', { driverId, driverType: driver.type });
    // Responses are taken only from now on: before the hello the hub has asked nothing, and a
    // response then ends the connection.
    peer.acceptResponses();
    clearTimeout(handshakeTimer);
    deps.onGreeted();
    void peer.closed.then(({ reason, pendingRequests }) => {
      registry.detach(id);
      const facts = { driverId: id, driverType: driver.type, pendingRequests };
      const fields = { ...facts, reason: isStopping() ? 'hub_stopped' : reason };
      // Plain info is kept for a driver that closes by itself with nothing pending. The same close
      // with one request still waiting is a warning, as is any other reason.
      if (pendingRequests > 0 || fields.reason !== 'closed_by_peer') {
        logger?.warn('Document driver disconnected', fields);
      } else logger?.info('Document driver disconnected', fields);
    });
    return { protocol: DRIVER_PROTOCOL, hubVersion, driverId: id, policy: copyOf(registry.policy), documents: opened };
  }

  function refuse(error: RpcError): void {
    wasRefused = true;
    // The linger below takes over from here, so the handshake timer must not end the connection
    // with a reason of its own.
    clearTimeout(handshakeTimer);
    const { data = {} } = error;
    const reason = String(data.reason);
    deps.onRefusal?.(reason, data);
    logger?.warn('Document driver refused at hello', { reason });
    // Waits until the error, which the caller throws again, has been answered. Then the hub's side
    // is ended, and the socket is destroyed after 1000 ms if the driver hasn't gone. The timer is
    // unref'd so that it doesn't hold up the end of the process.
    setImmediate(() => {
      peer.end();
      setTimeout(() => peer.destroy('refused'), REFUSAL_LINGER_MS).unref();
    });
  }

  peer.onRequest((method, params) => {
    if (wasRefused) return answerLast('refused', 'Connection refused');
    if (driverId === null) {
      if (method !== 'hello') {
        wasRefused = true;
        return answerLast('no_hello', 'The first message must be hello');
      }
      try {
        return greet(params);
      } catch (error) {
        if (error instanceof RpcError) refuse(error);
        // Thrown again after refuse, because the driver learns the code and the reason from this
        // error.
        throw error;
      }
    }
    // A second hello ends up here too and gets "Method not found"; the connection stays.
    if (method !== 'document.opened') throw new RpcError(RPC_METHOD_NOT_FOUND, 'Method not found');
    const document = documentSchema.safeParse(params);
    if (!document.success) {
      throw new RpcError(RPC_INVALID_PARAMS, 'The document does not match the protocol.', { reason: 'invalid_params' });
    }
    return { documentId: registry.open(driverId, document.data) };
  });

  peer.onNotification((method, params) => {
    // A refused driver still has no id, so a notification from it cuts the linger short.
    if (driverId === null) return peer.destroy('no_hello');
    const document = documentKeySchema.safeParse(params);
    // A notification has no answer that could carry an error, so one that doesn't fit is dropped,
    // as are methods not named below.
    if (!document.success) return;
    if (method === 'document.closed') registry.close(driverId, document.data.key);
    if (method === 'document.activated') registry.activate(driverId, document.data.key);
  });

  // For a socket that closes before any hello: without this the timer would still fire and log a
  // driver that is long gone.
  void peer.closed.then(() => clearTimeout(handshakeTimer));
}

type KnownHello = Hello & { readonly profile: DriverProfile };

/**
 * Checks the shape first, then protocol, profile and version, and the first mismatch gives the
 * reason. A hello with both a foreign protocol and a foreign version is refused as
 * unsupported_protocol.
 */
function readHello(params: unknown, hubVersion: string): KnownHello {
  const refusal = (code: number, reason: string, message: string, more: JsonObject = {}) =>
    new RpcError(code, message, { reason, ...more });
  const read = helloSchema.safeParse(params);
  if (!read.success) {
    throw refusal(RPC_INVALID_PARAMS, 'invalid_params', "The driver's hello does not match the protocol.");
  }
  const hello = read.data;
  if (hello.protocol !== DRIVER_PROTOCOL) {
    throw refusal(
      HELLO_UNSUPPORTED_PROTOCOL,
      'unsupported_protocol',
      `Orvanta speaks driver protocol ${DRIVER_PROTOCOL}, the driver speaks ${hello.protocol}. Update Orvanta and the add-in together.`,
    );
  }
  const profile = DRIVER_PROFILES.find((known) => known === hello.profile);
  if (!profile) {
    throw refusal(
      HELLO_UNSUPPORTED_PROFILE,
      'unsupported_profile',
      `Orvanta does not know the "${hello.profile}" profile.`,
    );
  }
  const driverVersion = hello.driver.version;
  // The versions must be equal to the letter: 1.2.4 is refused by a hub of 1.2.3.
  if (driverVersion !== hubVersion) {
    throw refusal(
      HELLO_VERSION_MISMATCH,
      'version_mismatch',
      `The add-in is version ${driverVersion} and Orvanta is version ${hubVersion}. They must be the same: reinstall the add-in from Orvanta settings.`,
      { driverVersion, hubVersion },
    );
  }
  return { ...hello, profile };
}

const copyOf = ({ version, forbidden }: DocumentRegistry['policy']) => ({ version, forbidden: [...forbidden] });

/** Notes the requests that fail, without what they carried. */
function loggedChannel(peer: JsonRpcPeer, logger: Logger | undefined, driver: () => JsonObject): RequestChannel {
  return {
    async request(method, params, timeoutMs) {
      try {
        // The await matters: without it a rejected request would pass this catch by and go
        // unlogged.
        return await peer.request(method, params, timeoutMs);
      } catch (error) {
        const fields = { ...driver(), method, timeoutMs, ...failureFields(error) };
        logger?.warn('Document driver request failed', fields);
        throw error;
      }
    },
  };
}

/**
 * Picks what may go into the log: the kind of error, its code and a reason given as text. An
 * RpcError with code -32010 and data { title } is noted by type and code; the title and the
 * message stay out.
 */
function failureFields(error: unknown): JsonObject {
  if (error instanceof RpcTimeoutError) return { timedOut: true };
  const errorType = error instanceof Error ? error.name : typeof error;
  if (!(error instanceof RpcError)) return { errorType };
  const { code, data } = error;
  return { errorType, code, ...(typeof data?.reason === 'string' && { reason: data.reason }) };
}
