import { useState } from 'react';
import { ThreadListUnavailable } from './server-threads.ts';

/** Refusals that mean that the server can't be reached, or doesn't offer what was asked for. */
export const OFFLINE_REASONS: ReadonlySet<string> = new Set(['unreachable', 'unavailable']);

const FAILURES_BEFORE_OFFLINE = 2;

/** Without a connection a list shows what is known from before, or the chats of this device alone. */
export type ListConnection = 'online' | 'offline-stale' | 'offline-local';

export const OFFLINE_NOTICE: Readonly<Record<Exclude<ListConnection, 'online'>, string>> = {
  'offline-stale': 'Нет связи с сервером — список может быть неактуален',
  'offline-local': 'Нет связи с сервером — показаны чаты этого компьютера',
};

interface ListState {
  readonly data: unknown;
  readonly error: unknown;
  readonly isError: boolean;
  /** Only grows. */
  readonly errorUpdateCount: number;
  readonly dataUpdatedAt: number;
}

export function useConnection(list: ListState): ListConnection {
  const failures = useFailureStreak(list.errorUpdateCount, list.dataUpdatedAt);
  const { error, isError, data } = list;
  const isAway = error instanceof ThreadListUnavailable && OFFLINE_REASONS.has(error.message);
  if (!isError || (!isAway && failures < FAILURES_BEFORE_OFFLINE)) return 'online';
  return data === undefined ? 'offline-local' : 'offline-stale';
}

/** How often the list couldn't be had since it last could. */
function useFailureStreak(errors: number, dataAt: number): number {
  const [since, setSince] = useState({ dataAt, errors: 0 });
  if (since.dataAt === dataAt) return errors - since.errors;
  setSince({ dataAt, errors });
  return 0;
}
