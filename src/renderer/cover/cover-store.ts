import { createObservable, useSelected } from '../state/observable.ts';

/** Which screen is wanted over the chat: at most one. */
interface CoverState {
  /** That of all chats. */
  readonly open: boolean;
  readonly dashboards: boolean;
  readonly tasks: boolean;
  readonly files: boolean;
  /** That of a preset, by its id. */
  readonly preset: string | null;
  /** What the screen of files begins to search for. */
  readonly filesQuery: string;
}

const CLOSED = { open: false, dashboards: false, tasks: false, files: false, preset: null };

const store = createObservable<CoverState>({ ...CLOSED, filesQuery: '' });

export function useAllChats<Selected>(selector: (state: CoverState) => Selected): Selected {
  return useSelected(store, selector);
}

export const openAllChats = () => store.set({ ...CLOSED, open: true });
export const openDashboards = () => store.set({ ...CLOSED, dashboards: true });
export const openPresetScreen = (presetId: string) => store.set({ ...CLOSED, preset: presetId });
export const openTasks = () => store.set({ ...CLOSED, tasks: true });
export const openMyFiles = () => openMyFilesAt('');
export const openMyFilesAt = (name: string) => store.set({ ...CLOSED, files: true, filesQuery: name });
export const closeAllChats = () => store.set(CLOSED);

export function isChatCovered(): boolean {
  const { open, dashboards, tasks, files, preset } = store.state;
  return open || dashboards || tasks || files || preset !== null;
}
