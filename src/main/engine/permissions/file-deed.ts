import { stat } from 'node:fs/promises';
import { setTimeout as pause } from 'node:timers/promises';
import { ownEntry } from '../../../contract/json-object.ts';
import type { FileDeed } from '../../../shared/permission-labels.ts';
import type { ToolCall } from './calls-under-way.ts';

const LOOK_TIMEOUT_MS = 3000;

/** What lies at a path; what can't be looked at may be anything. */
type Found = 'file' | 'folder' | 'nothing' | 'unknown';

const search = (at: Found): FileDeed => (at === 'file' ? 'read' : 'search');
const change = (at: Found): FileDeed => (at === 'nothing' ? 'create' : 'change');

/** By tool. */
const DEEDS: Readonly<Record<string, (at: Found, input: ToolCall['input']) => FileDeed>> = {
  read: (at) => (at === 'folder' ? 'search' : 'read'),
  list: search,
  glob: search,
  grep: search,
  write: (at) => (at === 'nothing' ? 'create' : 'replace'),
  // Without a text to look for, the new one takes the place of all that the file holds.
  edit: (at, { oldString }) => (oldString === '' && at !== 'nothing' ? 'replace' : change(at)),
  multiedit: change,
  patch: change,
  apply_patch: change,
};

/** What a call will do at a path, or null for a tool that isn't known to work with files. Never fails. */
export async function fileDeed({ tool, input }: ToolCall, path: string | null): Promise<FileDeed | null> {
  const deed = ownEntry(DEEDS, tool);
  return deed ? deed(path === null ? 'unknown' : await whatLiesAt(path), input) : null;
}

/** The path may be on another machine: whoever asks doesn't wait long. Never fails. */
export function whatLiesAt(path: string): Promise<Found> {
  const found = stat(path).then(
    (status): Found => (status.isDirectory() ? 'folder' : 'file'),
    ({ code }: NodeJS.ErrnoException): Found => (code === 'ENOENT' || code === 'ENOTDIR' ? 'nothing' : 'unknown'),
  );
  return Promise.race([found, pause(LOOK_TIMEOUT_MS, 'unknown' as const, { ref: false })]);
}
