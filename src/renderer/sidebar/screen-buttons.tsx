/*
 * Draws the two sidebar buttons that open the tasks and the person's files, and marks the one
 * whose screen is shown. The tasks button also carries a count, worked out from the task board and
 * the sessions of this device. That count reads both sources by itself, so the buttons need to
 * know nothing of tasks.
 */
import { useQuery } from '@tanstack/react-query';
import type { LucideIcon } from 'lucide-react';
import Clock from 'lucide-react/icons/clock';
import Folder from 'lucide-react/icons/folder';
import type { ReactNode } from 'react';
import { useLiveStore } from '../live/live-provider.tsx';
import { openMyFiles, openTasks, useAllChats } from '../shell/cover/cover-store.ts';
import { needsAttention, useTaskBoard } from '../tasks/task-queries.ts';
import { TASKS_TITLE } from '../tasks/tasks-screen.tsx';
import { MY_FILES_TITLE } from '../wording/library-wording.ts';
import { localSessionsQuery } from './queries/local-sessions.ts';

/** Lead to the screens that lie over the chat. */
export function ScreenButtons() {
  const { tasks, files } = useAllChats((state) => state);
  return (
    <>
      <ScreenButton icon={Clock} title={TASKS_TITLE} shown={tasks} onOpen={openTasks}>
        <TaskCount />
      </ScreenButton>
      <ScreenButton icon={Folder} title={MY_FILES_TITLE} shown={files} onOpen={openMyFiles} />
    </>
  );
}

interface ScreenButtonProps {
  readonly icon: LucideIcon;
  readonly title: string;
  readonly shown: boolean;
  readonly onOpen: () => void;
  /** Behind the title. */
  readonly children?: ReactNode;
}

function ScreenButton({ icon: Icon, title, shown, onOpen, children }: ScreenButtonProps) {
  return (
    <button
      type="button"
      aria-current={shown ? 'page' : undefined}
      onClick={onOpen}
      className="flex h-8 w-full items-center gap-2.5 rounded-control px-2.5 text-left text-small hover:bg-border/50 aria-[current]:bg-border aria-[current]:font-medium"
    >
      <Icon size={16} className="shrink-0" />
      <span className="flex-1 truncate">{title}</span>
      {children}
    </button>
  );
}

/** How many tasks there are in the chats of this device, and how many of them need the person. */
function TaskCount() {
  // With `enabled: false` this reads the sessions that are already in the cache and follows their
  // changes, but never fetches them itself. Until they are there, the list is empty and no count
  // is drawn.
  const { data: sessions = [] } = useQuery({ ...localSessionsQuery(useLiveStore()), enabled: false });
  const board = useTaskBoard();
  // Sessions with a parent are left out, so tasks scheduled in them are not counted.
  const chats = new Set(sessions.filter(({ parentID }) => parentID === null).map(({ id }) => id));
  const tasks = board?.scheduled.filter(({ sessionID }) => chats.has(sessionID)) ?? [];
  const waiting = tasks.filter(needsAttention).length;
  if (tasks.length === 0) return null;
  // Of five tasks with two in need of attention it shows "2 ждут · 5"; with none in need, just
  // "5".
  return waiting > 0 ? (
    <span title={`Требуют внимания: ${waiting} из ${tasks.length}`} className="text-caption text-attention">
      {waiting} ждут · {tasks.length}
    </span>
  ) : (
    <span title={`Задач по расписанию: ${tasks.length}`} className="text-caption text-muted-foreground">
      {tasks.length}
    </span>
  );
}
