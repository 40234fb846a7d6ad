import { renameSync } from 'node:fs';
import { readIfPresent } from './read-if-present.ts';

/**
 * What a store has kept, or undefined when there is nothing to read. A damaged file is moved aside and told of: the
 * store starts empty, and its first write would end what is left in it. Never fails.
 */
export function readStoredJson(file: string, onDamaged: () => void): unknown {
  try {
    const text = readIfPresent(file);
    return text === null ? undefined : JSON.parse(text);
  } catch {
    onDamaged();
    setAside(file);
    return undefined;
  }
}

/** Keeps a file that can't be understood beside its old place. Never fails: what can't be moved stays. */
export function setAside(file: string): string {
  const aside = `${file}.damaged-${Date.now()}`;
  try {
    renameSync(file, aside);
  } catch {
    return file;
  }
  return aside;
}
