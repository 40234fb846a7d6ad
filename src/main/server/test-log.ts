import type { Logger } from '../log/logger.ts';

/** A logger whose lines a test can read. */
export function createTestLog(): { readonly logger: Logger; readonly lines: readonly string[] } {
  const lines: string[] = [];
  const note = (message: string) => void lines.push(message);
  return { lines, logger: { info: note, warn: note, error: note } };
}
