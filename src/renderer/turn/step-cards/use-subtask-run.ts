import { createContext, useContext, useEffect, useState } from 'react';
import { createRecentMap } from '../../../shared/recent-map.ts';
import { bridge } from '../../page-bridge.ts';
import { type SubtaskRun, subtaskRun } from '../view/subtask-run.ts';

/** Reads what a subtask has done, by its engine session; null when it can't be read. */
export type SubtaskLoader = (sessionID: string, running: boolean) => Promise<SubtaskRun | null>;

/** Null where subtasks can't be opened. */
export const SubtaskLoaderContext = createContext<SubtaskLoader | null>(null);

/** For the subtasks of a chat, which share its engine directory. */
export function subtaskLoader(directory: () => string): SubtaskLoader {
  return async (sessionID, running) => {
    const history = await bridge().chat.loadMessages({ sessionID, directory: directory() });
    return history.ok ? subtaskRun(history.value, running) : null;
  };
}

export type SubtaskLoad = SubtaskRun | 'loading' | 'failed';

const POLL_MS = 2000;

/** Subtasks that are over, by their sessions. */
const finishedRuns = createRecentMap<string, SubtaskRun>();

/** What a subtask does, read anew for as long as it is open and at work. */
export function useSubtaskRun(sessionID: string | null, open: boolean, running: boolean): SubtaskLoad {
  const load = useContext(SubtaskLoaderContext);
  const [loaded, setLoaded] = useState<SubtaskLoad>('loading');
  useEffect(() => {
    if (!open || sessionID === null || load === null || finishedRuns.get(sessionID)) return;
    let asked = 0;
    let answered = 0;
    let read = false;
    const reload = async () => {
      asked += 1;
      const request = asked;
      if (running || request === 1) setLoaded((before) => (before === 'failed' ? 'loading' : before));
      const run = await load(sessionID, running).catch(() => null);
      if (request < answered) return;
      answered = request;
      read = run !== null;
      if (run?.settled) finishedRuns.set(sessionID, run);
      // Steps that are there stay when a later reading fails.
      setLoaded((before) => run ?? (before === 'loading' ? 'failed' : before));
    };
    void reload();
    const timer = setInterval(() => {
      if (running || !read) void reload();
    }, POLL_MS);
    return () => {
      clearInterval(timer);
      answered = Number.POSITIVE_INFINITY;
    };
  }, [open, sessionID, load, running]);
  return finishedRuns.get(sessionID ?? '') ?? loaded;
}
