import { createObservable, useSelected } from '../state/observable.ts';

interface ViewerState {
  /** Holds the picture that was pressed. */
  readonly origin: HTMLElement | null;
  readonly open: boolean;
}

const viewer = createObservable<ViewerState>({ origin: null, open: false });

/** Opens a picture large, where a chat with a viewer is shown. */
export const viewPicture = (origin: HTMLElement) => viewer.set({ origin, open: true });

/** The picture stays while the viewer fades away. */
export const closeViewer = () => viewer.set({ open: false });

/** A chat that has gone would stay in memory with its picture. */
export const emptyViewer = () => viewer.set({ origin: null, open: false });

export const useViewer = () => useSelected(viewer, (state) => state);
