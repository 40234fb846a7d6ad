/*
 * Holds which screen covers the chat, in one store for the whole window. Each opener replaces the
 * cover as a whole, so no two screens are open together and nothing of the former one, such as its
 * query, is left over; closing sets null.
 */
import { createObservable, useSelected } from '../state/observable.ts';

/** A screen that lies over the chat. */
type Cover =
  | { readonly screen: 'chats' | 'dashboards' | 'tasks' }
  /** It begins with a search for the query. */
  | { readonly screen: 'files'; readonly query: string }
  | { readonly screen: 'preset'; readonly presetId: string };

const store = createObservable<{ readonly cover: Cover | null }>({ cover: null });

const open = (cover: Cover) => store.set({ cover });

export const useOpenCover = () => useSelected(store, ({ cover }) => cover);
/**
 * Reads the state once; a component that has to follow changes needs the hook.
 */
export const isChatCovered = () => store.state.cover !== null;

export const openAllChats = () => open({ screen: 'chats' });
export const openDashboards = () => open({ screen: 'dashboards' });
export const openPresetScreen = (presetId: string) => open({ screen: 'preset', presetId });
export const openTasks = () => open({ screen: 'tasks' });
export const openMyFiles = () => openMyFilesAt('');
export const openMyFilesAt = (name: string) => open({ screen: 'files', query: name });
export const closeCover = () => store.set({ cover: null });
