import { useState } from 'react';
import type { ColumnMode } from '../layout/context-column.tsx';
import { type ActiveChat, sessionIdOf } from '../workspace/active-chat.ts';

interface ContextColumnInputs {
  readonly chat: ActiveChat | null;
  /** Of the chat's files; null while nobody knows. */
  readonly fileCount?: number | null;
  /** Dashboards that have appeared since the chat was opened. */
  readonly dashboardsAdded?: number;
  /** The column never stands beside it. */
  readonly sidePanel?: { readonly open: boolean; readonly close: () => void };
}

export interface ContextColumnState {
  readonly shown: boolean;
  readonly button: {
    readonly pressed: boolean;
    /** Something was added to what the hidden column shows. */
    readonly fresh: boolean;
    readonly toggle: () => void;
  };
  readonly cardOpen: boolean;
  readonly setCardOpen: (open: boolean) => void;
  /** Shows what fills the model's window. */
  readonly openCard: () => void;
  readonly close: () => void;
  readonly setMode: (mode: ColumnMode) => void;
}

const NO_SIDE_PANEL = { open: false, close: () => {} };

/** Whether the column beside the chat is shown. One chat after another is found with the column as it was. */
export function useContextColumn({
  chat,
  fileCount = null,
  dashboardsAdded = 0,
  sidePanel = NO_SIDE_PANEL,
}: ContextColumnInputs): ContextColumnState {
  const [wanted, setWanted] = useState(false);
  const [mode, setMode] = useState<ColumnMode>('beside');
  const [cardOpen, setCardOpen] = useState(true);
  // A sheet covers the chat that it was opened over, and no other.
  const view = chat && (chat.viewKey ?? chat.id);
  const [sheetOver, setSheetOver] = useState<string | null>(null);
  const isSheet = mode === 'sheet';
  const open = isSheet ? view !== null && sheetOver === view : wanted;
  const shown = open && !sidePanel.open;

  const setOpen = (next: boolean) => {
    if (isSheet) setSheetOver(next ? view : null);
    else setWanted(next);
  };
  const reveal = () => {
    if (sidePanel.open) {
      sidePanel.close();
      setWanted(true);
    }
    setOpen(true);
  };
  const fresh = useFreshMark({
    shown,
    threadId: sessionIdOf(chat),
    count: (fileCount ?? 0) + dashboardsAdded,
    known: fileCount !== null,
  });

  return {
    shown,
    button: { pressed: shown, fresh, toggle: () => (sidePanel.open ? reveal() : setOpen(!open)) },
    cardOpen,
    setCardOpen,
    openCard() {
      setCardOpen(true);
      reveal();
    },
    close: () => setOpen(false),
    setMode(next) {
      setMode(next);
      if (next !== 'sheet') setSheetOver(null);
    },
  };
}

interface Look {
  readonly shown: boolean;
  readonly threadId: string | null;
  readonly count: number;
  readonly known: boolean;
}

/** Whether there is more in the chat than when its column was last looked at. */
function useFreshMark(now: Look): boolean {
  const [{ before, fresh }, setLook] = useState({ before: now, fresh: false });
  const { shown, threadId, count, known } = now;
  const changed =
    before.shown !== shown || before.threadId !== threadId || before.count !== count || before.known !== known;
  if (changed) {
    const isCleared = shown || before.threadId !== threadId || !before.known;
    setLook({ before: now, fresh: !isCleared && (fresh || count > before.count) });
  }
  return fresh && !shown;
}
