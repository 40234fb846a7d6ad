import { renameSync } from 'node:fs';
import type { z } from 'zod';
import { keepFromReplacing, readIfPresent } from './read-if-present.ts';

/** What kept a store from reading its file. */
type Damage = 'unopened' | 'unreadable' | 'of another form';

/**
 * What a store has kept, or undefined when there is nothing to go on from. A file that is damaged, or of another form, is
 * told of and moved aside: the store starts empty, and its first write would end what is left. One that can't be opened
 * may be whole: it stays, and the store's writes fail. Never fails.
 */
export function readStoredJson<Kept>(
  file: string,
  schema: z.ZodType<Kept>,
  onDamaged: (how: Damage) => void,
): Kept | undefined {
  let how: Damage = 'unopened';
  try {
    const text = readIfPresent(file);
    if (text === null) return undefined;
    how = 'unreadable';
    const kept = schema.safeParse(JSON.parse(text));
    if (kept.success) return kept.data;
    how = 'of another form';
  } catch {
    // `how` says already where it failed.
  }
  onDamaged(how);
  if (how !== 'unopened') setAside(file);
  return undefined;
}

/** Keeps a file that can't be understood beside its old place. Never fails: what can't be moved stays, unwritten. */
export function setAside(file: string): string {
  const aside = `${file}.damaged-${Date.now()}`;
  try {
    renameSync(file, aside);
  } catch (error) {
    keepFromReplacing(file, error);
    return file;
  }
  return aside;
}
