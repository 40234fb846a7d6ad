/*
 * Asks the server's health address which contract version it speaks and turns the answer into a
 * verdict with a notice for the person. A failed request or an error status gives `reachable:
 * false`; any other answer counts as reachable, even when its version can't be read.
 */
import { resolveServerUrl } from '../../contract/box-requests.ts';
import { isJsonObject } from '../../contract/json-object.ts';
import { CONTRACT_VERSION } from '../../contract/versions.ts';
import type { ServerAddress } from '../../shared/server-address.ts';
import type { HandshakeVerdict, ServerCheck } from '../../shared/session-state.ts';

const HANDSHAKE_TIMEOUT_MS = 5000;

const NOTICES: Readonly<Record<HandshakeVerdict, string | null>> = {
  match: null,
  box_older: 'Сервер старее этого приложения: часть действий может не работать. Обновите сервер.',
  box_newer: 'Приложение старее сервера: часть действий может не работать. Обновите приложение.',
  missing: 'Сервер не сообщает версию — он старее этого приложения. Обновите сервер.',
  unreadable: 'Не удалось определить версию сервера: ответ пришёл не в том виде, какой ожидался.',
};

/** Asks the server, without a session, whether it is there and speaks the same contract. */
export async function checkServer({ origin }: ServerAddress): Promise<ServerCheck> {
  try {
    const answer = await fetch(resolveServerUrl(origin, '/healthz'), {
      signal: AbortSignal.timeout(HANDSHAKE_TIMEOUT_MS),
    });
    if (!answer.ok) {
      await answer.body?.cancel();
      return { reachable: false };
    }
    // A body that is no JSON or breaks off becomes null and so 'unreadable'. Without this inner
    // catch, the outer one would report a server that did answer as unreachable.
    const verdict = contractVerdict(await answer.json().catch(() => null));
    return { reachable: true, verdict, notice: NOTICES[verdict] };
  } catch {
    return { reachable: false };
  }
}

function contractVerdict(health: unknown): HandshakeVerdict {
  if (!isJsonObject(health)) return 'unreadable';
  const { contract } = health;
  if (contract === undefined) return 'missing';
  // 0, -1, 1.5, "3" and null all end here; only an absent field counts as 'missing'.
  if (typeof contract !== 'number' || !Number.isInteger(contract) || contract <= 0) return 'unreadable';
  if (contract === CONTRACT_VERSION) return 'match';
  return contract < CONTRACT_VERSION ? 'box_older' : 'box_newer';
}
