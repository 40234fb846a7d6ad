/*
 * Draws the column of buttons above the chat list, each an instance of `ColumnButton`. Which
 * screen button is marked follows from the cover that is open now, read from its store, so opening
 * or closing a screen elsewhere moves the mark too. New chat and search open no cover of this kind
 * and carry a shortcut instead. The tasks button holds a counter that reads the task board on its
 * own.
 */
import ChartColumn from 'lucide-react/icons/chart-column';
import Clock from 'lucide-react/icons/clock';
import Folder from 'lucide-react/icons/folder';
import Search from 'lucide-react/icons/search';
import SquarePen from 'lucide-react/icons/square-pen';
import type { ComponentProps, ReactNode } from 'react';
import type { LocalSession } from '../../shared/engine-session.ts';
import { openDashboards, openMyFiles, openTasks, useOpenCover } from '../cover/cover-store.ts';
import { DASHBOARDS_TITLE } from '../dashboards/screen/dashboards-screen.tsx';
import { CHORDS, type ChordLabel, chordLabel } from '../shortcuts/chords.ts';
import { needsAttention, useTaskBoard } from '../tasks/task-queries.ts';
import { TASKS_TITLE } from '../tasks/tasks-screen.tsx';
import { MY_FILES_TITLE } from '../wording/library-wording.ts';
import { openSearchPalette } from './search/search-palette.tsx';

/**
 * Worked out once, when the module loads, and not on each render.
 */
const NEW_CHAT_SHORTCUT = chordLabel(CHORDS.newChat);
const SEARCH_SHORTCUT = chordLabel(CHORDS.search);

interface ColumnButtonsProps {
  /** The chats of this device. */
  readonly local: readonly LocalSession[];
  /** Something that was written for the next new chat waits there. */
  readonly newChatWaits: boolean;
  readonly onNewChat: () => void;
}

/** Over the chats: what begins one or finds one, and the screens that lie over the chat. */
export function ColumnButtons({ local, newChatWaits, onNewChat }: ColumnButtonsProps) {
  // Undefined while no cover is open; then none of the buttons is marked.
  const screen = useOpenCover()?.screen;
  return (
    <div className="px-2">
      <ColumnButton icon={<SquarePen />} title="Новый чат" shortcut={NEW_CHAT_SHORTCUT} onPress={onNewChat}>
        {newChatWaits && (
          <span title="Здесь ждёт неотправленный текст" className="text-caption text-attention">
            черновик
          </span>
        )}
      </ColumnButton>
      <ColumnButton icon={<Search />} title="Поиск" shortcut={SEARCH_SHORTCUT} onPress={openSearchPalette} />
      <ColumnButton
        icon={<ChartColumn />}
        title={DASHBOARDS_TITLE}
        shown={screen === 'dashboards'}
        onPress={openDashboards}
      />
      <ColumnButton icon={<Clock />} title={TASKS_TITLE} shown={screen === 'tasks'} onPress={openTasks}>
        <TaskCount local={local} />
      </ColumnButton>
      <ColumnButton icon={<Folder />} title={MY_FILES_TITLE} shown={screen === 'files'} onPress={openMyFiles} />
    </div>
  );
}

/**
 * The button's own optional `title` is left out, because here the name means the visible text and
 * must be given.
 */
interface ColumnButtonProps extends Omit<ComponentProps<'button'>, 'title'> {
  readonly icon: ReactNode;
  readonly title: string;
  /**
   * `aria` goes to assistive technology, while `hint` is drawn at the end of the button and hidden
   * from it.
   */
  readonly shortcut?: ChordLabel;
  /** Its screen lies over the chat. */
  readonly shown?: boolean;
  /**
   * Set after the passed-on attributes, so an `onClick` among them would have no effect.
   */
  readonly onPress: () => void;
}

/** `children` stand behind the title. */
export function ColumnButton({ icon, title, shortcut, shown = false, onPress, children, ...marks }: ColumnButtonProps) {
  // `marks` are spread before the attributes that follow: a caller can add attributes or replace
  // `type`, but can't override the class or the marking of the current screen.
  return (
    <button
      type="button"
      {...marks}
      aria-current={shown ? 'page' : undefined}
      aria-keyshortcuts={shortcut?.aria}
      onClick={onPress}
      className="flex h-8 w-full items-center gap-2.5 rounded-control px-2.5 text-left text-small -outline-offset-2 hover:bg-border/50 aria-[current]:bg-border aria-[current]:font-medium"
    >
      <span aria-hidden="true" className="flex shrink-0 *:size-4">
        {icon}
      </span>
      <span className="flex-1 truncate">{title}</span>
      {children}
      {shortcut && (
        <span aria-hidden="true" className="text-caption text-muted-foreground">
          {shortcut.hint}
        </span>
      )}
    </button>
  );
}

/** How many tasks there are in the chats of this device, and how many of them need the person. */
function TaskCount({ local }: Pick<ColumnButtonsProps, 'local'>) {
  // As long as there is no board, the list of tasks is empty and nothing is drawn.
  const board = useTaskBoard();
  const chats = new Set(local.map(({ id }) => id));
  // Tasks of chats that aren't on this device are left out. Of five scheduled tasks with three in
  // these chats, one of them waiting, the button shows "1 ждут · 3"; with none waiting it shows
  // "3".
  const tasks = board?.scheduled.filter(({ sessionID }) => chats.has(sessionID)) ?? [];
  const waiting = tasks.filter(needsAttention).length;
  if (tasks.length === 0) return null;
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
