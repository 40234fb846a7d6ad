import type { SessionState } from '../../../shared/session-state.ts';
import { toast, toldOnly } from '../../kit/toast-store.ts';
import { workFinished } from '../../state/unfinished-work.ts';

const STORAGE_KEY = 'orvanta.signed-out';
/** For a server that doesn't answer. */
const LONGEST_WAIT_MS = 3000;

/** Somebody has signed out: nothing that this page knows of them may reach the next person. */
export async function loadAnew(state: SessionState): Promise<void> {
  await workFinished(LONGEST_WAIT_MS);
  try {
    sessionStorage.setItem(STORAGE_KEY, JSON.stringify({ state, toasts: toldOnly() }));
  } finally {
    location.reload();
  }
}

/** Goes on with what the page before this one was showing; gives its state, if somebody has signed out there. */
export function takeUpPage(): SessionState | null {
  const left = sessionStorage.getItem(STORAGE_KEY);
  if (left === null) return null;
  sessionStorage.removeItem(STORAGE_KEY);
  const { state, toasts }: { state: SessionState; toasts: ReturnType<typeof toldOnly> } = JSON.parse(left);
  for (const told of toasts) toast({ ...told, isOld: true });
  return state;
}
