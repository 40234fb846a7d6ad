import { isJsonObject } from '../../../contract/json-object.ts';
import { CONTRACT_VERSION } from '../../../contract/versions.ts';
import type { ServerAddress } from '../../../shared/server-address.ts';
import type { HandshakeVerdict, ServerCheck } from '../../../shared/session-state.ts';
import { type BoxAnswer, boxFetchSignedOut, readJson } from '../box-fetch.ts';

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

const HANDSHAKE_TIMEOUT_MS = 5000;
const STALE_AFTER_MS = 5 * 60_000;

const NOTICES: Readonly<Record<HandshakeVerdict, string | null>> = {
  match: null,
  box_older: 'Сервер старее этого приложения: часть действий может не работать. Обновите сервер.',
  box_newer: 'Приложение старее сервера: часть действий может не работать. Обновите приложение.',
  missing: 'Сервер не сообщает версию — он старее этого приложения. Обновите сервер.',
  unreadable: 'Не удалось определить версию сервера: ответ пришёл не в том виде, какой ожидался.',
};

/** Asks the server, without a session, whether it is there and speaks the same contract. */
export async function checkServer(address: ServerAddress): Promise<ServerCheck> {
  const answer = await askForContract(address);
  const record = recordFrom(answer);
  if (record) return { reachable: true, verdict: record.verdict, notice: record.message };
  return { reachable: false, certificate: answer.outcome === 'unreachable' ? answer.certificate : undefined };
}

export function createHandshakeKeeper(address: ServerAddress, now = Date.now): HandshakeKeeper {
  let last: { readonly record: HandshakeRecord; readonly takenAt: number } | null = null;
  let running: Promise<void> | null = null;

  /** A server that has gone away keeps its last verdict. */
  const ask = async () => {
    const record = recordFrom(await askForContract(address));
    if (record) last = { record, takenAt: now() };
    running = null;
  };

  const refresh = () => {
    running ??= ask();
    return running;
  };

  /** An answer from the future was taken before the clock was set back: how old it is can't be told. */
  const isFresh = () => last !== null && last.takenAt <= now() && now() <= last.takenAt + STALE_AFTER_MS;

  return {
    current: () => last?.record ?? null,
    async read() {
      if (!isFresh()) await refresh();
      return last?.record ?? null;
    },
    refresh,
  };
}

function askForContract(address: ServerAddress): Promise<BoxAnswer<unknown>> {
  const request = { path: '/healthz', timeoutMs: HANDSHAKE_TIMEOUT_MS, redirect: 'follow' } as const;
  return boxFetchSignedOut(address, request, readJson);
}

/** Null when there was no usable answer. */
function recordFrom(answer: BoxAnswer<unknown>): HandshakeRecord | null {
  if (answer.outcome === 'unreachable' || !answer.ok) return null;
  const contract = isJsonObject(answer.body) ? answer.body.contract : null;
  const verdict = contractVerdict(contract);
  const box = typeof contract === 'number' && verdict !== 'unreadable' ? contract : null;
  return { verdict, box, app: CONTRACT_VERSION, message: NOTICES[verdict] };
}

function contractVerdict(contract: unknown): HandshakeVerdict {
  if (contract === undefined) return 'missing';
  if (typeof contract !== 'number' || !Number.isInteger(contract) || contract <= 0) return 'unreadable';
  if (contract === CONTRACT_VERSION) return 'match';
  return contract < CONTRACT_VERSION ? 'box_older' : 'box_newer';
}
