import { messageOf } from '../../../shared/message-of.ts';
import type { Logger } from '../../log/logger.ts';
import { descendantsOf, killTree, listWindowsProcesses, type ProcessEntry } from './windows-processes.ts';

const LIST_TIMEOUT_MS = 8000;

/** How an engine of ours is recognised. */
export interface SweepScope {
  readonly enginePath: string;
  /** Holds the search program that the engine starts. */
  readonly ripgrepDir: string;
  readonly ownPid: number;
}

export interface SweepDeps {
  readonly platform: NodeJS.Platform;
  readonly logger: Logger;
  readonly signal?: AbortSignal;
  listProcesses?(): Promise<readonly ProcessEntry[]>;
  kill?(pid: number): Promise<unknown>;
}

/** Earlier runs can have left engines only once: what is found later was started by this one. */
let swept = false;

/** Ends the engines that earlier runs of the application have left, on Windows. Never fails. */
export async function sweepOrphanEngines(scope: SweepScope, deps: SweepDeps): Promise<'skipped' | 'done' | 'failed'> {
  const { platform, logger, signal } = deps;
  const { listProcesses = () => listWindowsProcesses(LIST_TIMEOUT_MS, signal) } = deps;
  const { kill = (pid: number) => killTree(pid, platform) } = deps;
  if (platform !== 'win32') return 'skipped';
  if (swept) return 'done';

  let entries: readonly ProcessEntry[];
  try {
    entries = await listProcesses();
  } catch (error) {
    logger.warn(`Could not list processes to find orphaned engines: ${messageOf(error)}`);
    return 'failed';
  }
  for (const pid of selectOrphanPids(entries, scope)) {
    try {
      await kill(pid);
      logger.warn(`Killed an orphaned engine process tree ${pid}`);
    } catch (error) {
      logger.warn(`Could not kill orphaned engine process ${pid}: ${messageOf(error)}`);
    }
  }
  swept = true;
  return 'done';
}

/** The tops of the process trees that earlier runs have left. */
function selectOrphanPids(
  entries: readonly ProcessEntry[],
  { enginePath, ripgrepDir, ownPid }: SweepScope,
): readonly number[] {
  const engine = normalWindowsPath(enginePath);
  const searchFolder = `${normalWindowsPath(ripgrepDir)}\\`;
  const ours = descendantsOf(ownPid, entries);
  const left = entries.filter(({ pid, path }) => {
    if (path === null || ours.has(pid)) return false;
    const program = normalWindowsPath(path);
    return program === engine || program.startsWith(searchFolder);
  });
  const leftPids = new Set(left.map(({ pid }) => pid));
  return left.filter(({ ppid }) => !leftPids.has(ppid)).map(({ pid }) => pid);
}

function normalWindowsPath(path: string): string {
  return path.replaceAll('/', '\\').replace(/\\+$/, '').toLowerCase();
}
