import { type QueryClient, useQuery, useQueryClient } from '@tanstack/react-query';
import { useState } from 'react';
import type { TaskBoard, TaskCommand, TaskStatus, TaskView } from '../../shared/task-board.ts';
import { bridge } from '../page-bridge.ts';
import { reread } from '../state/query-client.ts';

const TASKS_KEY = 'tasks';
const REFRESH_MS = 30_000;
const REFRESH = { refetchInterval: REFRESH_MS, refetchIntervalInBackground: true };

/** Has tasks read anew whenever one changes, until the returned function is called. */
export function keepTasksFresh(cache: QueryClient): () => void {
  return bridge().chat.onScheduledTasksChanged(() => void reread(cache, [TASKS_KEY]));
}

/** All tasks of the person; nothing until they are known. */
export function useTaskBoard(): TaskBoard | undefined {
  return useQuery({ queryKey: [TASKS_KEY], queryFn: () => bridge().chat.taskBoard(), ...REFRESH }).data;
}

const NO_TASKS: readonly TaskView[] = [];

export function useChatTasks(chatId: string | null): readonly TaskView[] {
  const listed = useQuery({
    queryKey: [TASKS_KEY, chatId],
    queryFn: () => bridge().chat.scheduledTasks(chatId ?? ''),
    enabled: chatId !== null,
    ...REFRESH,
  });
  return listed.data ?? NO_TASKS;
}

const ATTENTION: ReadonlySet<TaskStatus> = new Set(['awaiting-permission', 'failed', 'expired']);

export const needsAttention = ({ status }: Pick<TaskView, 'status'>) => ATTENTION.has(status);

interface TaskCommands {
  /** One of its commands is under way, or what has come of it isn't shown yet. */
  isBusy(id: string): boolean;
  /** The latest command had no effect. */
  readonly failed: boolean;
  run(command: TaskCommand): void;
}

export function useTaskCommands(): TaskCommands {
  const cache = useQueryClient();
  const [busy, setBusy] = useState<ReadonlySet<string>>(new Set());
  const [failed, setFailed] = useState(false);

  const run = async (command: TaskCommand) => {
    setFailed(false);
    setBusy((before) => new Set(before).add(command.id));
    const done = await bridge()
      .chat.scheduledTaskCommand(command)
      .then(({ ok }) => ok)
      .catch(() => false);
    if (!done) setFailed(true);
    await reread(cache, [TASKS_KEY]);
    setBusy((before) => new Set([...before].filter((id) => id !== command.id)));
  };
  return {
    isBusy: (id) => busy.has(id),
    failed,
    run: (command) => void (busy.has(command.id) || run(command)),
  };
}
