import { type Result, refusal } from '../../../src/shared/result.ts';
import type { Entry } from '../access/catalogue.ts';
import { type AccessStore, connectionOf, heldAccess } from './connections.ts';
import type { ConnectorDetails } from './connector-catalogue.ts';
import { createKeptSessions } from './kept-sessions.ts';
import { requestWithSharedKey, requestWithToken, requestWithValues, type ServiceRequest } from './service-request.ts';
import { createServiceSession, type Work } from './service-session.ts';
import { renewSignIn, type SignedIn } from './service-sign-in.ts';

const TIMEOUT_MS = 30_000;
/** Applications wait a minute for an answer that needs an outside service. */
const LONGEST_MS = 50_000;
/** A token that ends on its way would be refused. */
const RENEWED_AHEAD_MS = 10_000;

type Connector = Pick<Entry<ConnectorDetails>, 'id' | 'details'>;

/** Opens outside services with the accesses that the box keeps. The reasons of its refusals are those of a probe. */
export interface ServiceAccess {
  readonly fetch: typeof fetch;
  /** Waits as long as the connector says, but no longer than `longestMs`. */
  ask<Value>(
    details: Pick<ConnectorDetails, 'config'>,
    makeRequest: () => ServiceRequest,
    work: Work<Value>,
    longestMs?: number,
  ): Promise<Result<Value>>;
  /** With the shared access or the person's own, which ends if the service refuses it. */
  askFor<Value>(personId: string, connector: Connector, work: Work<Value>, longestMs?: number): Promise<Result<Value>>;
  /** The same in the session that all calls of the person share, so that the service finds what it keeps between them. */
  callFor<Value>(personId: string, connector: Connector, work: Work<Value>, longestMs: number): Promise<Result<Value>>;
  /** Ends those sessions. */
  dispose(): Promise<void>;
}

export function createServiceAccess(store: AccessStore, fetch: typeof globalThis.fetch): ServiceAccess {
  /** A renewal token serves once, so whoever needs a new access meanwhile waits for the same renewal. */
  const renewals = new Map<string, Promise<Result<SignedIn>>>();

  const sessions = createKeptSessions(fetch);
  const limitOf = ({ config }: Pick<ConnectorDetails, 'config'>, longestMs = LONGEST_MS) =>
    Math.min(config.timeoutMs ?? TIMEOUT_MS, longestMs);

  const ask: ServiceAccess['ask'] = async (details, makeRequest, work, longestMs) => {
    const session = createServiceSession(fetch);
    const answer = await session.ask(makeRequest, limitOf(details, longestMs), work);
    // Whoever asked needn't wait for the farewell.
    void session.end();
    return answer;
  };

  async function renew(connectorId: string, personId: string, refused: string): Promise<Result<SignedIn>> {
    const held = heldAccess<SignedIn>(store, { connectorId, personId });
    if (!held) return refusal('unauthorized');
    if (held.access.accessToken !== refused) return { ok: true, value: held.access };
    const renewed = await renewSignIn(held.access, fetch);
    if (renewed.ok) held.replace(renewed.value);
    else if (renewed.reason === 'unauthorized') held.end('expired');
    return renewed;
  }

  const renewOnce = (connectorId: string, personId: string, refused: string) => {
    const key = `${connectorId} ${personId}`;
    const renewal = renewals.get(key) ?? renew(connectorId, personId, refused).finally(() => renewals.delete(key));
    renewals.set(key, renewal);
    return renewal;
  };

  /** `open` is tried with what opens the service for the person, and once more with a renewed token. */
  async function withAccess<Value>(
    personId: string,
    { id, details }: Connector,
    open: (makeRequest: () => ServiceRequest) => Promise<Result<Value>>,
  ): Promise<Result<Value>> {
    const { authMode, config, secret, personalAccess } = details;
    if (authMode === 'shared') {
      const key = secret && store.secrets.unseal(secret.sealed);
      return open(() => requestWithSharedKey(config, key));
    }
    const place = { connectorId: id, personId };
    if (personalAccess) {
      const held = heldAccess<Record<string, string>>(store, place);
      if (!held) return refusal('unauthorized');
      const answer = await open(() => requestWithValues(config, personalAccess, held.access));
      if (!answer.ok && answer.reason === 'unauthorized') held.end('key_rejected');
      return answer;
    }

    const held = heldAccess<SignedIn>(store, place);
    if (!held) return refusal('unauthorized');
    const askWith = ({ accessToken }: SignedIn) => open(() => requestWithToken(config, accessToken));
    const { expiresMs, accessToken } = held.access;
    if (!expiresMs || expiresMs > Date.now() + RENEWED_AHEAD_MS) {
      const answer = await askWith(held.access);
      if (answer.ok || answer.reason !== 'unauthorized') return answer;
    }
    const renewed = await renewOnce(id, personId, accessToken);
    if (!renewed.ok) return renewed;
    const answer = await askWith(renewed.value);
    if (!answer.ok && answer.reason === 'unauthorized') heldAccess(store, place)?.end('expired');
    return answer;
  }

  return {
    fetch,
    ask,
    askFor: (personId, connector, work, longestMs) =>
      withAccess(personId, connector, (makeRequest) => ask(connector.details, makeRequest, work, longestMs)),
    callFor(personId, connector, work, longestMs) {
      const { id, details } = connector;
      const connectedAt = connectionOf(store.database, id, personId)?.connectedAt;
      const access = [details.config.url, details.secret?.sealed, connectedAt].join(' ');
      const session = sessions.sessionFor({ connectorId: id, personId }, access);
      return withAccess(personId, connector, (makeRequest) =>
        session.ask(makeRequest, limitOf(details, longestMs), work),
      );
    },
    dispose: sessions.endAll,
  };
}
