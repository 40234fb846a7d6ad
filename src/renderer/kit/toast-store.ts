import { createObservable, useSelected } from '../state/observable.ts';

const TOAST_LIMIT = 3;
const REMOVE_AFTER_DISMISS_MS = 1000;

interface ToastOptions {
  readonly title?: string;
  readonly description?: string;
  readonly variant?: 'default' | 'destructive';
  /** How long it stays by itself, in milliseconds; null for as long as nobody dismisses it. */
  readonly duration?: number | null;
  readonly action?: { readonly label: string; readonly onClick: () => void };
  /** The person has seen it come already. */
  readonly isOld?: boolean;
}

export interface ToastRecord extends ToastOptions {
  readonly id: string;
  /** A closed one is on its way out. */
  readonly open: boolean;
}

const store = createObservable<{ readonly toasts: readonly ToastRecord[] }>({ toasts: [] });
let made = 0;

interface ShownToast {
  readonly id: string;
  dismiss(): void;
  /** Says something else in the same place, with its whole time before it. False when it has gone. */
  change(options: ToastOptions): boolean;
}

export const staysForEver = ({ duration }: ToastOptions) => duration === null;

/** Shows a short message over whatever is on the screen. */
export function toast(options: ToastOptions): ShownToast {
  made += 1;
  const id = `toast-${made}`;
  const toasts = [{ ...options, id, open: true }, ...store.state.toasts];
  store.set({ toasts: toasts.filter((record, place) => place < TOAST_LIMIT || staysForEver(record)) });
  const change = (changed: ToastOptions) => {
    if (!isOpen(id)) return false;
    const record = { ...changed, id, open: true };
    store.set({ toasts: store.state.toasts.map((shown) => (shown.id === id ? record : shown)) });
    return true;
  };
  return { id, dismiss: () => dismissToast(id), change };
}

const isOpen = (id: string) => store.state.toasts.some((record) => record.id === id && record.open);

export function dismissToast(id: string): void {
  if (!isOpen(id)) return;
  store.set({ toasts: store.state.toasts.map((record) => (record.id === id ? { ...record, open: false } : record)) });
  // For one whose way out is never drawn to its end.
  setTimeout(() => removeToast(id), REMOVE_AFTER_DISMISS_MS);
}

export function removeToast(id: string): void {
  const toasts = store.state.toasts.filter((record) => record.id !== id);
  if (toasts.length < store.state.toasts.length) store.set({ toasts });
}

/** For tests: none begins with what the one before it was told. */
export const clearToasts = () => store.set({ toasts: [] });

/** What is being told, the oldest first, without what offers to do something or still waits for its end. */
export const toldOnly = (): readonly ToastOptions[] =>
  store.state.toasts.filter((record) => record.open && !record.action && !staysForEver(record)).toReversed();

/** The newest first. */
export function useToasts(): readonly ToastRecord[] {
  return useSelected(store, (state) => state.toasts);
}

const floor = createObservable({ height: 0, isCovered: false });

/** A ref for what stands at the window's lower end and must stay within reach: toasts come up above it. */
export function keepBelowToasts(element: HTMLElement | null): (() => void) | undefined {
  if (!element) return;
  const observer = new ResizeObserver(() => floor.set({ height: element.offsetHeight }));
  observer.observe(element);
  return () => {
    observer.disconnect();
    floor.set({ height: 0 });
  };
}

/** While a dialog covers that, toasts come up below the dialog instead of over its buttons. */
export function lowerToasts(): () => void {
  floor.set({ isCovered: true });
  return () => floor.set({ isCovered: false });
}

export function useToastFloor(): number {
  return useSelected(floor, ({ height, isCovered }) => (isCovered ? 0 : height));
}
