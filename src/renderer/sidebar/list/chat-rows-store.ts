import { createContext, useContext } from 'react';
import type { LocalSession } from '../../../shared/engine-session.ts';
import { createObservable, type Observable, useSelected } from '../../state/observable.ts';
import type { SidebarRow } from '../rows/sidebar-row.ts';

/** A chat whose title is being written. */
export interface Renaming {
  readonly session: LocalSession;
  /** What the field begins with. */
  readonly title: string;
}

export interface OpenedMenu {
  readonly row: SidebarRow;
  /** What it opens beside, in the window. */
  readonly at: Pick<DOMRect, 'left' | 'top' | 'width' | 'height'>;
  /** Whether the row's button has opened it, or the pointer. */
  readonly by: 'button' | 'pointer';
}

interface ChatRowsState {
  /** The chat at which Tab enters the list. */
  readonly entry: string | null;
  readonly menu: OpenedMenu | null;
  readonly renaming: Renaming | null;
  /** It waits for the person to confirm. */
  readonly deleting: SidebarRow | null;
  readonly ownDevice: string | null;
  /** The scheduled tasks of each chat that has any. */
  readonly taskCounts: ReadonlyMap<string, number>;
}

interface ChatRowsDeps {
  open(row: SidebarRow): void;
  /** What renaming a chat begins with. */
  titleToEdit(session: LocalSession): string;
  /** A ref for the button of each title. */
  titleDrawn(title: HTMLElement | null): void;
}

/** What all rows of a list share: there is one of each. */
export interface ChatRows extends Observable<ChatRowsState>, ChatRowsDeps {
  know(facts: Partial<Pick<ChatRowsState, 'entry' | 'ownDevice' | 'taskCounts'>>): void;
  openMenu(menu: OpenedMenu): void;
  closeMenu(): void;
  /** Only chats of this device have a title that can be changed. */
  beginRenaming(row: SidebarRow): void;
  endRenaming(): void;
  askToDelete(row: SidebarRow): void;
  endDeleting(): void;
}

export function createChatRows(deps: ChatRowsDeps): ChatRows {
  const store = createObservable<ChatRowsState>({
    ...{ entry: null, menu: null, renaming: null, deleting: null, ownDevice: null },
    taskCounts: new Map(),
  });
  return Object.assign(store, {
    ...deps,
    know: store.set,
    openMenu: (menu: OpenedMenu) => store.set({ menu }),
    closeMenu: () => store.set({ menu: null }),
    beginRenaming({ local: session }: SidebarRow) {
      if (session) store.set({ renaming: { session, title: deps.titleToEdit(session) } });
    },
    endRenaming: () => store.set({ renaming: null }),
    askToDelete: (deleting: SidebarRow) => store.set({ deleting }),
    endDeleting: () => store.set({ deleting: null }),
  });
}

export const ChatRowsContext = createContext<ChatRows | null>(null);

export function useChatRows(): ChatRows {
  const rows = useContext(ChatRowsContext);
  if (!rows) throw new Error('useChatRows must be used inside ChatRowsScope');
  return rows;
}

export function useChatRowsState<Selected>(selector: (state: ChatRowsState) => Selected): Selected {
  return useSelected(useChatRows(), selector);
}
