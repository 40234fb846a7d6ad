import { type Result, refusal } from '../../../src/shared/result.ts';
import type { Entry } from '../access/catalogue.ts';
import { askService, type Work } from './ask-service.ts';
import { type AccessStore, heldAccess } from './connections.ts';
import type { ConnectorDetails } from './connector-catalogue.ts';
import { requestWithSharedKey, requestWithToken, requestWithValues, type ServiceRequest } from './service-request.ts';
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
}

export function createServiceAccess(store: AccessStore, fetch: typeof globalThis.fetch): ServiceAccess {
  /** A renewal token serves once, so whoever needs a new access meanwhile waits for the same renewal. */
  const renewals = new Map<string, Promise<Result<SignedIn>>>();

  const ask: ServiceAccess['ask'] = ({ config }, makeRequest, work, longestMs = LONGEST_MS) =>
    askService(makeRequest, { fetch, timeoutMs: Math.min(config.timeoutMs ?? TIMEOUT_MS, longestMs) }, work);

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

  return {
    fetch,
    ask,
    async askFor(personId, { id, details }, work, longestMs) {
      const open = (makeRequest: () => ServiceRequest) => ask(details, makeRequest, work, longestMs);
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
    },
  };
}
