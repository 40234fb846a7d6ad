/*
 * Answers a folder choice from the environment: the text of a pick file goes first, then a folder
 * named outright, and a packaged program ignores both.
 */
import { messageOf } from '../../shared/message-of.ts';
import type { FolderPick } from '../../shared/save-outcome.ts';
import { readIfPresent } from '../data-folder/read-if-present.ts';

/** A choice made in advance, for scripts that drive a development build; null lets the person choose. */
export function stagedFolderPick(env: NodeJS.ProcessEnv, packaged: boolean): FolderPick | null {
  if (packaged) return null;
  const { ORVANTA_STAND_FOLDER_PICK_FILE: file, ORVANTA_STAND_FOLDER_PICK: folder } = env;
  try {
    const text = file ? readIfPresent(file) : null;
    // Text from the file decides alone: when all its lines are blank the choice counts as
    // cancelled, and the folder variable isn't consulted.
    if (text !== null) return folderPickFromFile(text);
  } catch (error) {
    return { kind: 'unavailable', detail: `Stand folder pick file ${file} is unreadable: ${messageOf(error)}` };
  }
  return folder ? { kind: 'picked', path: folder } : null;
}

function folderPickFromFile(text: string): FolderPick {
  const path = text
    .split('\n')
    .map((line) => line.trim())
    .find(Boolean);
  return path ? { kind: 'picked', path } : { kind: 'cancelled' };
}
