import { MESSAGE_FILES_FAILURES_TOLERATED_MS } from '../../../contract/file-limits.ts';
import {
  THREAD_TABLES_FILES_MAX,
  type ThreadTablesView,
  threadTablesPath,
  threadTablesViewSchema,
} from '../../../contract/file-preparation.ts';
import { asJsonObject } from '../../../contract/json-object.ts';
import type { BoxReply } from '../../../shared/box-reply.ts';
import type { TablesWait } from '../../../shared/tables-wait.ts';
import { type Clock, pause } from '../../time/clock.ts';
import type { KnownTables } from './fold-tables.ts';

/** How long the server may hold one answer back, and how long relations are waited for once all else is done. */
const HOLD_MS = 50_000;
const ANSWER_MARGIN_MS = 15_000;
const PAUSE_MS = 2000;
/** A quicker answer wasn't held back: the next question waits a moment. */
const QUICK_ANSWER_MS = 1000;
const QUICK_ANSWERS_MAX = 2;

const NO_TABLES: KnownTables = { tables: [], relations: [] };

export type ReadFromBox = (path: string, timeoutMs: number, signal: AbortSignal) => Promise<BoxReply>;

interface TablesQuestion {
  readonly threadId: string;
  readonly fileIds: readonly string[];
  /** At 0 the server is asked once. */
  readonly maxWaitMs: number;
  /** Has the server try again what it has given up. */
  readonly retry: boolean;
  readonly signal: AbortSignal;
  onStatus?(status: TablesWait): void;
}

/**
 * Waits until the server has put together what it can of the files' tables; what isn't ready by the end counts as failed.
 * Null when the server was not heard before the tables were known.
 */
export async function waitForTables(
  { readFromBox, clock }: { readonly readFromBox: ReadFromBox; readonly clock: Clock },
  { threadId, fileIds, maxWaitMs, retry, signal, onStatus }: TablesQuestion,
): Promise<KnownTables | null> {
  const asked = fileIds.slice(0, THREAD_TABLES_FILES_MAX);
  const deadline = clock.now() + maxWaitMs;
  let relationsUntil = clock.now() + HOLD_MS;
  let failingSince: number | null = null;
  let quickAnswers = 0;
  let last: ThreadTablesView | null = null;

  while (!signal.aborted) {
    const askedAt = clock.now();
    const isFirst = last === null;
    const holdMs = last === null ? 0 : isAtTables(last) ? HOLD_MS : Math.max(0, relationsUntil - askedAt);
    const path = threadTablesPath(threadId, asked, holdMs, isFirst && retry);
    const reply = await readFromBox(path, holdMs + ANSWER_MARGIN_MS, signal).catch(() => null);
    if (signal.aborted) break;
    if (isUnknown(reply)) return ended(last ?? NO_TABLES);
    const view = viewIn(reply);
    const now = clock.now();
    const isLate = now >= deadline;

    if (!view) {
      failingSince ??= askedAt;
      if (isLate || now - failingSince >= MESSAGE_FILES_FAILURES_TOLERATED_MS) {
        return last === null || isAtTables(last) ? null : ended(last);
      }
      await pause(PAUSE_MS, signal, clock);
      continue;
    }
    failingSince = null;
    last = view;
    // A server that names no stages may not have begun when it is asked first.
    const mayNotHaveBegun = isFirst && !view.pending;
    if (isLate || (!mayNotHaveBegun && isDone(view))) return ended(view);
    if (stagesOf(view).length > 0) onStatus?.(statusOf(view));
    if (isAtTables(view)) relationsUntil = now + HOLD_MS;
    else if (!mayNotHaveBegun && now >= relationsUntil) return ended(view);

    quickAnswers = isFirst || now - askedAt >= QUICK_ANSWER_MS ? 0 : quickAnswers + 1;
    if (!view.pending && quickAnswers >= QUICK_ANSWERS_MAX) return ended(view);
    if (quickAnswers > 0) await pause(PAUSE_MS, signal, clock);
  }
  return last ?? NO_TABLES;
}

type Stage = NonNullable<ThreadTablesView['pending']>[number];

function stagesOf({ pending, tables }: ThreadTablesView): readonly Stage[] {
  return pending ?? (tables.some(({ state }) => state === 'assembling') ? ['assemble'] : []);
}

const isAtTables = (view: ThreadTablesView) => stagesOf(view).some((stage) => stage !== 'relate');

/** Relations aren't waited for when a table was refused: the person is asked first. */
const isDone = (view: ThreadTablesView) =>
  stagesOf(view).length === 0 || (!isAtTables(view) && view.tables.some(({ state }) => state === 'failed'));

function statusOf(view: ThreadTablesView): TablesWait {
  const stages = stagesOf(view);
  if (stages.includes('prepare')) return { stage: 'prepare' };
  if (!stages.includes('assemble')) return { stage: 'relate' };
  const assembling = view.tables.filter(({ state }) => state === 'assembling');
  return {
    stage: 'assemble',
    tables: assembling.length,
    parts: assembling.reduce((sum, { parts }) => sum + parts, 0),
  };
}

/** A server that knows neither the question nor the chat; a proxy on the way answers 404 too. */
const isUnknown = (reply: BoxReply | null) =>
  reply?.outcome === 'response' && reply.status === 404 && asJsonObject(reply.body).error === 'not_found';

function viewIn(reply: BoxReply | null): ThreadTablesView | null {
  if (reply?.outcome !== 'response' || reply.status !== 200) return null;
  return threadTablesViewSchema.safeParse(reply.body).data ?? null;
}

function ended({ tables, relations }: KnownTables): KnownTables {
  return {
    relations,
    tables: tables.map((table) =>
      table.state === 'assembling' ? { ...table, state: 'failed', reason: 'not_assembled' } : table,
    ),
  };
}
