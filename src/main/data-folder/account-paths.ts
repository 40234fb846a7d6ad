import { realpath } from 'node:fs/promises';
import { join, relative, resolve, sep } from 'node:path';
import { isAccountId } from '../../shared/account-id.ts';
import { AGENT_SITES_FILE } from './agent-sites-file.ts';

export const ACCOUNTS_FOLDER = 'accounts';
export const SCHEDULED_TASKS_FILE = 'scheduled-tasks.json';

/** Where one account keeps its stores. */
export interface AccountPaths {
  readonly engine: string;
  readonly forks: string;
  readonly pendingDeletions: string;
  readonly engineDeletions: string;
  readonly deletedElsewhere: string;
  readonly tooLargeMessages: string;
  readonly tableChoices: string;
  readonly unsentTexts: string;
  readonly keptRecordings: string;
  readonly earlierVariants: string;
  readonly cutOffAnswers: string;
  readonly threadLedger: string;
  readonly skillPrefs: string;
  readonly skillsOff: string;
  readonly releaseSeen: string;
  readonly browserReads: string;
  readonly agentSites: string;
  readonly bugReports: string;
  readonly dashboardSnapshots: string;
  readonly contextBreakdowns: string;
  readonly scheduledTasks: string;
}

/** An account's own folder. What its browser keeps lies there whoever owns the shared layout. */
export function accountFolder(dataFolder: string, accountId: string): string {
  checkAccountId(accountId);
  return join(dataFolder, ACCOUNTS_FOLDER, accountId);
}

/** The owner of the shared layout keeps its stores directly in the data folder, every other account in its own. */
export function accountPaths(dataFolder: string, accountId: string, sharedLayoutOwner: string | null): AccountPaths {
  const ownFolder = accountFolder(dataFolder, accountId);
  const root = accountId === sharedLayoutOwner ? dataFolder : ownFolder;
  return {
    engine: join(root, 'engine'),
    forks: join(root, 'forks.json'),
    pendingDeletions: join(root, 'pending-deletions.json'),
    engineDeletions: join(root, 'engine-deletions.json'),
    deletedElsewhere: join(root, 'deleted-elsewhere.json'),
    tooLargeMessages: join(root, 'too-large-messages.json'),
    tableChoices: join(root, 'table-choices.json'),
    unsentTexts: join(root, 'unsent-texts.json'),
    keptRecordings: join(root, 'kept-recordings'),
    earlierVariants: join(root, 'earlier-variants'),
    cutOffAnswers: join(root, 'cut-off-answers.json'),
    threadLedger: join(root, 'thread-ledger.json'),
    skillPrefs: join(root, 'skill-prefs.json'),
    skillsOff: join(root, 'skills-off.json'),
    releaseSeen: join(root, 'release-seen.json'),
    browserReads: join(root, 'browser-reads.json'),
    agentSites: join(ownFolder, AGENT_SITES_FILE),
    bugReports: join(root, 'bug-reports'),
    dashboardSnapshots: join(root, 'dashboard-snapshots'),
    contextBreakdowns: join(root, 'context-breakdowns.json'),
    scheduledTasks: join(root, SCHEDULED_TASKS_FILE),
  };
}

/** Ids come from the server: none may lead out of the folder of accounts. */
export function checkAccountId(accountId: string): void {
  if (!isAccountId(accountId)) throw new Error('Account id is not usable as a directory name');
}

/** Seen from the data folder: itself, its engine and accounts, one account and that account's engine. */
const ENGINE_WORKINGS = /^(?:engine|accounts(?:\/[^/]+(?:\/engine)?)?)?$/;

/** Whether the engine works in this very folder, so that no chat may work there and nobody is sent there. */
export async function isEngineWorkings(dataFolder: string, path: string, platform: NodeJS.Platform): Promise<boolean> {
  const [root, target] = await Promise.all([dataFolder, path].map((folder) => settledPath(folder, platform)));
  return ENGINE_WORKINGS.test(relative(root!, target!).split(sep).join('/'));
}

/** One spelling a place; what doesn't exist keeps its own. */
async function settledPath(path: string, platform: NodeJS.Platform): Promise<string> {
  const real = await realpath(path).catch(() => resolve(path));
  return platform === 'win32' || platform === 'darwin' ? real.toLowerCase() : real;
}
