import { asJsonObject } from '../../contract/json-object.ts';
import { createListeners } from '../../platform/listeners.ts';
import type { AdminOperation } from '../../shared/admin-operations.ts';
import type { BoxReply } from '../../shared/box-reply.ts';
import type { AdminRequest } from '../../shared/server-requests.ts';
import { bridge } from '../page-bridge.ts';
import { finishFirst } from '../state/unfinished-work.ts';
import { reason, SESSION_GONE, UNREACHABLE } from '../wording/catalogue-refusals.ts';

export type AdminResult =
  | { readonly ok: true; readonly value: unknown; readonly status: number }
  | {
      readonly ok: false;
      /** For the person, as it stands. */
      readonly message: string;
      readonly code: string | null;
      /** Only where the server has answered. */
      readonly body?: unknown;
      readonly status?: number;
    };

export type AdminExtra = Pick<AdminRequest, 'params' | 'query' | 'body' | 'bytes'>;

/** What older servers know these by. */
const MOVE_FALLBACK: Partial<Record<AdminOperation, AdminOperation>> = {
  skillMove: 'skillUpdate',
  modelMove: 'modelUpdate',
};

/** Where the server's "conflict" means that somebody else was quicker, not that there are two of a kind. */
const RACE_WORDS: Partial<Record<AdminOperation, string>> = {
  connectorUpdate: 'Запись изменилась, пока вы её правили — откройте её заново и повторите правку',
  connectorMove: 'Запись изменилась, пока шёл перенос — откройте её заново и повторите',
  connectorProbe: 'Запись изменилась, пока шла проверка — откройте её заново',
};

const forbidden = createListeners();

/** Tells that the server has forbidden something: the person may have another role than the window knows. */
export const onForbidden = forbidden.add;

/** The one way from any screen to the organisation's settings. Never fails otherwise than by its answer. */
export const callAdmin = (operation: AdminOperation, extra: AdminExtra = {}): Promise<AdminResult> =>
  finishFirst(request(operation, extra));

async function request(operation: AdminOperation, extra: AdminExtra): Promise<AdminResult> {
  try {
    const outcome = await bridge().admin.request({ operation, ...extra });
    if (outcome.outcome === 'response' && outcome.status === 403) forbidden.tell();
    const older = MOVE_FALLBACK[operation];
    if (older && outcome.outcome === 'response' && outcome.status === 404) {
      const again = readAdminResult(await bridge().admin.request({ operation: older, ...extra }));
      if (again.ok) return again;
    }
    const result = readAdminResult(outcome);
    const race = RACE_WORDS[operation];
    return race && !result.ok && result.code === 'conflict' ? { ...result, message: race } : result;
  } catch {
    return { ok: false, message: UNREACHABLE, code: null };
  }
}

export function readAdminResult(reply: BoxReply): AdminResult {
  if (reply.outcome === 'unreachable') return { ok: false, message: UNREACHABLE, code: null };
  if (reply.outcome === 'no_session') return { ok: false, message: SESSION_GONE, code: null };
  const { status, body } = reply;
  if (status >= 200 && status <= 299) return { ok: true, value: body, status };
  const { error } = asJsonObject(body);
  return { ok: false, message: reason(status, body), code: typeof error === 'string' ? error : null, body, status };
}

/** Reads like an answer: there is no doubt that nothing was done. */
export const notSent = (message: string): AdminResult => ({ ok: false, message, code: null, body: null });

/** Nobody has answered: what was asked for may have been done all the same, and only a new reading can tell. */
export const mayBeDone = (result: AdminResult) => result.ok || !('body' in result);

/** For whoever has gone on elsewhere, and no longer sees what was to be changed. */
export const lateFailure = (result: AdminResult & { readonly ok: false }) =>
  `${mayBeDone(result) ? 'Изменение могло не сохраниться' : 'Изменение не сохранено'}: ${result.message}`;
