import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { listWindowsProcesses, type ProcessEntry, treeMembers } from './windows-processes.ts';

const SNAPSHOT_TIMEOUT_MS = 4000;
const KILL_TIMEOUT_MS = 5000;

export interface KillTreeDeps {
  /** With `withTree`, the system looks for the process's descendants itself. */
  killPid?(pid: number, withTree: boolean): Promise<unknown>;
  listProcesses?(): Promise<readonly ProcessEntry[]>;
  /** The process itself has ended already: only what it has left is killed. */
  readonly skipRoot?: boolean;
}

/** Ends a process and all that it has started, on Windows; elsewhere it gives false and does nothing. */
export async function killTree(pid: number, platform: NodeJS.Platform, deps: KillTreeDeps = {}): Promise<boolean> {
  const { killPid = taskkill, listProcesses = () => listWindowsProcesses(SNAPSHOT_TIMEOUT_MS), skipRoot } = deps;
  if (platform !== 'win32') return false;

  const entries = await listProcesses().catch(() => null);
  if (!entries) {
    if (!skipRoot) await killPid(pid, true);
    return true;
  }
  const descendants = treeMembers(pid, entries).slice(0, -1);
  const kills = Promise.allSettled(descendants.map((member) => killPid(member, false)));
  const rootKill = skipRoot ? null : killPid(pid, false);
  await Promise.allSettled([kills, rootKill]);
  await rootKill;
  return true;
}

async function taskkill(pid: number, withTree: boolean): Promise<void> {
  const args = [...(withTree ? ['/T'] : []), '/F', '/PID', String(pid)];
  await promisify(execFile)('taskkill', args, { timeout: KILL_TIMEOUT_MS, windowsHide: true });
}
