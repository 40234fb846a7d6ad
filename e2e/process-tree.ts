/*
 * Finds the processes that a program has started, from a single listing by `ps`, and tells whether
 * one of them still runs.
 */
import { execFileSync } from 'node:child_process';

export interface RunningProcess {
  readonly pid: number;
  readonly command: string;
}

/** Everything that the process has started, directly or not. */
export function descendantsOf(root: number): RunningProcess[] {
  const listed = execFileSync('ps', ['-A', '-ww', '-o', 'pid=,ppid=,args='], { encoding: 'utf8' });
  const all = listed
    .split('\n')
    .map((line) => /^\s*(\d+)\s+(\d+)\s+(.*)$/.exec(line))
    .filter((match) => match !== null)
    .map(([, pid, parent, command]) => ({ pid: Number(pid), parent: Number(parent), command: command ?? '' }));
  // Each child is followed by its own descendants, down to processes without children.
  const childrenOf = (parent: number): typeof all =>
    all.filter((entry) => entry.parent === parent).flatMap((entry) => [entry, ...childrenOf(entry.pid)]);
  return childrenOf(root);
}

export function isAlive({ pid }: RunningProcess): boolean {
  try {
    // Signal 0 reaches nobody: it only tests whether the process can be signalled, and throws if
    // it is gone.
    process.kill(pid, 0);
    return true;
  } catch {
    return false;
  }
}
