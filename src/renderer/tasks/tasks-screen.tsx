/*
 * Shows the tasks of all known chats in one section per chat, with a search, a filter and the
 * commands of each task. Board and sessions arrive separately and are joined by session id at each
 * render; the counts come from the joined list, the rows from what search and filter leave of it.
 * Only the search text and the filter are state of the screen. A command changes no row here: the
 * reread that follows it brings the new board.
 */
import { useState } from 'react';
import type { LocalSession } from '../../shared/engine-session.ts';
import { searchKey } from '../../shared/search-key.ts';
import type { TaskBoard, TaskStatus } from '../../shared/task-board.ts';
import { CoverScreen } from '../cover/cover-screen.tsx';
import { ChoiceGroup } from '../kit/choice-group.tsx';
import { mergeClasses } from '../kit/merge-classes.ts';
import { SearchField } from '../kit/search-field.tsx';
import { TaskActions } from './task-actions.tsx';
import { needsAttention, useTaskBoard, useTaskCommands } from './task-queries.ts';
import { nextRun } from './tasks-card.tsx';

export const TASKS_TITLE = 'Задачи';

interface TasksScreenProps {
  /**
   * Only handed on to the cover; it doesn't narrow the tasks.
   */
  readonly activeId: string | null;
  /** Only their tasks are shown. Nothing while they aren't known. */
  readonly sessions: readonly LocalSession[] | undefined;
  /**
   * Called for each session at every render; its result is searched as well as shown.
   */
  readonly titleOf: (session: LocalSession) => string;
  readonly onOpen: (session: LocalSession) => void;
  readonly onClose: () => void;
}

type Task = TaskBoard['scheduled'][number];
type Filter = 'all' | 'attention';

/** What the agent does by itself, in all chats. */
export function TasksScreen({ activeId, sessions, titleOf, onOpen, onClose }: TasksScreenProps) {
  const board = useTaskBoard();
  // One failure flag serves all rows, and the next accepted command clears it. A command for a
  // task that is still busy is ignored.
  const { isBusy, failed, run } = useTaskCommands();
  const [search, setSearch] = useState('');
  const [filter, setFilter] = useState<Filter>('all');

  // Empty while the sessions aren't known, which keeps every task hidden until its chat can be
  // named.
  const chats = new Map(sessions?.map((session) => [session.id, { session, title: titleOf(session) }]));
  // A task whose chat isn't among the sessions is left out of the counts too, not just of the
  // rows.
  const own = board?.scheduled.filter(({ sessionID }) => chats.has(sessionID)) ?? [];
  // Both sides of the comparison go through searchKey; without it here, the typed text would be
  // compared in another form than the titles.
  const sought = searchKey(search.trim());
  // A chat's title counts for each of its tasks: searching for the chat brings all of them that
  // pass the filter, whatever they are called themselves.
  const shown = own.filter(
    (task) =>
      (filter === 'all' || needsAttention(task)) &&
      [task.title, chats.get(task.sessionID)?.title ?? ''].some((text) => searchKey(text).includes(sought)),
  );
  // Counted before search and filter, so the numbers hold still while somebody types or switches.
  const choices = [
    ['all', `Все · ${own.length}`],
    ['attention', `Требуют внимания · ${own.filter(needsAttention).length}`],
  ] as const;

  // Loading lasts until both board and sessions are there. "Nothing found" needs tasks that search
  // or filter has hidden; with none at all, NoTasks speaks instead.
  return (
    <CoverScreen
      title={TASKS_TITLE}
      activeId={activeId}
      onClose={onClose}
      notice={
        failed && (
          <p role="alert" className="text-destructive">
            Не удалось выполнить действие. Попробуйте ещё раз.
          </p>
        )
      }
      head={
        <>
          <SearchField
            label="Поиск по задачам и чатам"
            placeholder="Поиск по задачам и чатам"
            value={search}
            onChange={setSearch}
            autoFocus
          />
          <ChoiceGroup label="Фильтр" choices={choices} value={filter} onChange={setFilter} />
        </>
      }
    >
      {!(board && sessions) && (
        <p className="animate-late text-muted-foreground [animation-delay:1s]">Загружаю задачи…</p>
      )}
      {board?.isUnreadable && (
        <p role="alert" className="text-destructive">
          Задачи не удалось прочитать, и сейчас они не выполняются. Перезапустите Orvanta.
        </p>
      )}
      {board && !board.isUnreadable && sessions && own.length === 0 && <NoTasks />}
      {own.length > 0 && shown.length === 0 && <p className="text-muted-foreground">Ничего не найдено</p>}
      {[...new Set(shown.map(({ sessionID }) => sessionID))].map((sessionID) => {
        // A Set keeps the order of first insertion, so sections follow their first shown task:
        // tasks of chats A, B, A give the sections A, B. The lookup finds a chat each time, as
        // tasks without one were dropped above; the check below satisfies the type.
        const chat = chats.get(sessionID);
        // Keeps the board's order within the chat.
        const tasks = shown.filter((task) => task.sessionID === sessionID);
        return (
          chat && (
            <section key={sessionID} aria-label={chat.title} className="mb-6">
              <header className="flex items-baseline justify-between gap-4 pb-2">
                <h2 title={chat.title} className="truncate text-small font-medium text-muted-foreground">
                  {chat.title}
                </h2>
                <button
                  type="button"
                  aria-label={`Открыть чат «${chat.title}»`}
                  onClick={() => onOpen(chat.session)}
                  className="shrink-0 rounded-control text-small text-muted-foreground transition-colors hover:text-foreground"
                >
                  открыть чат →
                </button>
              </header>
              <ul className="divide-y divide-border rounded-card border border-border bg-card">
                {tasks.map((task) => (
                  <li key={task.id} className="flex items-center gap-3 px-4 py-3">
                    <span
                      aria-hidden="true"
                      className={mergeClasses('size-2 shrink-0 rounded-full', TONES[task.status] ?? 'bg-positive')}
                    />
                    <div className="min-w-0 flex-1">
                      <p title={task.title} className="truncate">
                        {task.title}
                      </p>
                      <p className="text-small text-muted-foreground">{describe(task)}</p>
                    </div>
                    <TaskActions
                      task={task}
                      busy={isBusy(task.id)}
                      onCommand={(command) => run({ sessionID, id: task.id, command })}
                    />
                  </li>
                ))}
              </ul>
            </section>
          )
        );
      })}
    </CoverScreen>
  );
}

/**
 * Shown only when the board is readable and the sessions are known; otherwise a list that is
 * merely missing would pass for an empty one.
 */
function NoTasks() {
  return (
    <>
      <p>Задач по расписанию нет.</p>
      <p className="text-muted-foreground">
        Попросите агента в любом чате: «каждое утро проверяй…» или «через час напомни…».
      </p>
    </>
  );
}

/**
 * Without a next run its part drops out together with the separator: an expired task reads "каждый
 * день в 9:00 · истекла".
 */
const describe = ({ schedule, statusLabel, next }: Task) =>
  [schedule, statusLabel, next && nextRun(next)].filter(Boolean).join(' · ');

/**
 * Partial on purpose of the lookup: a status without an entry, such as active, gets bg-positive
 * where the dot is drawn. The dot is hidden from screen readers, which get the status from its
 * label in the text.
 */
const TONES: Readonly<Partial<Record<TaskStatus, string>>> = {
  'awaiting-permission': 'bg-attention',
  expired: 'bg-attention',
  failed: 'bg-destructive',
  paused: 'bg-muted-foreground',
};
