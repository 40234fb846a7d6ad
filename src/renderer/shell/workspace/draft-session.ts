/*
 * Makes the record of a new draft chat and numbers it, so that each has its own view key.
 */
import type { ActiveChat } from './active-chat.ts';

let made = 0;

/** A chat that exists in this window only. */
export function draftSession({ temporary = false }: { readonly temporary?: boolean } = {}): ActiveChat {
  // The first is draft-1, the next draft-2.
  made += 1;
  return {
    id: '',
    directory: '',
    workingDirectory: null,
    resolvedWorkingDirectory: null,
    projectID: null,
    initial: [],
    legacy: false,
    readOnly: false,
    draft: true,
    viewKey: `draft-${made}`,
    ...(temporary && { temporary }),
  };
}
