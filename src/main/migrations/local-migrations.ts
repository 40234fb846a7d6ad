/*
 * Holds the ordered upgrades of files in the data folder, with the helpers they are built from.
 * Each step gets only the folder's path and writes only where what it finds calls for it, so a
 * second run after a crash does no harm. Step 2 may leave a marker, which steps 3 to 5 read to
 * decide whether the data folder itself also has a task file; that is why their order matters.
 */
import { readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { isJsonObject, type JsonObject } from '../../contract/json-object.ts';
import { jsonObjectIn } from '../../shared/json-object-in.ts';
import { ACCOUNTS_FOLDER, SCHEDULED_TASKS_FILE } from '../data-folder/account-paths.ts';
import { AGENT_SITES_FILE, agentSitesText, parseAgentSites } from '../data-folder/agent-sites-file.ts';
import { writeFileAtomic } from '../data-folder/private-files.ts';
import { readIfPresent } from '../data-folder/read-if-present.ts';
import type { LocalMigration } from './run-local-migrations.ts';
import { hasSharedLayout, markSharedLayout } from './shared-layout.ts';

/** Each has run on people's machines: a change of mind is a new one at the end. */
export const LOCAL_MIGRATIONS: readonly LocalMigration[] = [
  { id: 1, name: 'agent-sites-to-origins', run: agentSitesToOrigins },
  { id: 2, name: 'mark-shared-layout', run: markSharedLayout },
  {
    id: 3,
    name: 'scheduled-tasks-store',
    run(dataFolder) {
      for (const file of scheduledTasksFiles(dataFolder)) {
        // Only a missing file gets an empty store; one that is there stays untouched, whatever it
        // holds.
        if (readIfPresent(file) === null) writeIndented(file, { schemaVersion: 1, tasks: [] });
      }
    },
  },
  {
    id: 4,
    name: 'scheduled-tasks-recurring',
    run: (dataFolder) =>
      rewriteScheduledTasks(dataFolder, ({ schemaVersion }, tasks) =>
        schemaVersion === 1 ? { schemaVersion: 2, tasks } : null,
      ),
  },
  {
    id: 5,
    name: 'scheduled-tasks-drop-finished',
    run: (dataFolder) =>
      rewriteScheduledTasks(dataFolder, (store, tasks) => {
        const live = tasks.filter((task) => !ranOnceAndIsOver(task));
        // Filtering can only shorten the list, so equal lengths mean that nothing was finished and
        // no write is needed. Three tasks with one finished leave 2 < 3, and the store is
        // rewritten with its other fields kept.
        return live.length < tasks.length ? { ...store, tasks: live } : null;
      }),
  },
];

function agentSitesToOrigins(dataFolder: string): void {
  for (const folder of accountFolders(dataFolder)) {
    const file = join(folder, AGENT_SITES_FILE);
    const stored = parseAgentSites(readIfPresent(file) ?? '');
    if (stored?.version === 1) writeFileAtomic(file, agentSitesText(stored.sites));
  }
}

/** Rewrites each account's tasks with what `change` makes of them; null leaves a file as it is. */
function rewriteScheduledTasks(
  dataFolder: string,
  change: (store: JsonObject, tasks: readonly unknown[]) => JsonObject | null,
): void {
  for (const file of scheduledTasksFiles(dataFolder)) {
    const store = jsonObjectIn(readIfPresent(file) ?? '');
    // A store without a task list is passed over, so one odd file doesn't fail the step for the
    // other accounts.
    const next = store && Array.isArray(store.tasks) ? change(store, store.tasks) : null;
    if (next) writeIndented(file, next);
  }
}

function ranOnceAndIsOver(task: unknown): boolean {
  // Whatever isn't clearly a one-off counts as live, so entries of an unknown shape are kept.
  if (!isJsonObject(task) || !isJsonObject(task.schedule) || task.schedule.kind !== 'once') return false;
  return task.status === 'done' || task.status === 'missed';
}

function scheduledTasksFiles(dataFolder: string): readonly string[] {
  const roots = hasSharedLayout(dataFolder) ? [dataFolder, ...accountFolders(dataFolder)] : accountFolders(dataFolder);
  return roots.map((root) => join(root, SCHEDULED_TASKS_FILE));
}

function accountFolders(dataFolder: string): readonly string[] {
  const accounts = join(dataFolder, ACCOUNTS_FOLDER);
  // Before any account exists there is no such folder, and readdirSync would throw.
  if (!isFolder(accounts)) return [];
  return readdirSync(accounts)
    .map((name) => join(accounts, name))
    .filter(isFolder);
}

function isFolder(path: string): boolean {
  return statSync(path, { throwIfNoEntry: false })?.isDirectory() ?? false;
}

function writeIndented(file: string, contents: JsonObject): void {
  writeFileAtomic(file, `${JSON.stringify(contents, null, 2)}\n`);
}
