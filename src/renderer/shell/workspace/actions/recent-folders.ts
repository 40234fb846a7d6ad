/*
 * Keeps a short list of folders as JSON text under one storage key; each write reads the old list
 * back, so a repeated folder moves up instead of standing twice.
 */
import { readStored, writeStored } from '../../../state/stored-text.ts';

const STORAGE_KEY = 'orvanta.recent-folders';
const MAX_REMEMBERED = 6;

/** Puts a folder before those that chats were given earlier. */
export function rememberFolder(folder: string): void {
  const others = readRecentFolders().filter((known) => known !== folder);
  writeStored(STORAGE_KEY, JSON.stringify([folder, ...others].slice(0, MAX_REMEMBERED)));
}

/** The latest first. */
export function readRecentFolders(): readonly string[] {
  try {
    const stored: unknown = JSON.parse(readStored(STORAGE_KEY) ?? '[]');
    return Array.isArray(stored) ? stored.filter((folder) => typeof folder === 'string') : [];
  } catch {
    // Text that isn't JSON counts as no folders, and the next write replaces it.
    return [];
  }
}
