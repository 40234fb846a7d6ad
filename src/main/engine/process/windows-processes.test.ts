/*
 * Checks how the process list is parsed, which processes `killTree` ends and in what order, and
 * which ones `sweepOrphanEngines` picks. The last two work on the same made-up machine, with
 * listing and killing passed in as functions, so no real process is touched. The sweep remembers
 * in its module that it has run, so its module is loaded afresh inside the test.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { killTree, type ProcessEntry, parseProcessList } from './windows-processes.ts';

const ENGINE = 'C:\\Program Files\\Orvanta\\engine\\opencode.exe';
/**
 * Written with other slashes and another case than `scope.ripgrepDir`, so the sweep matches it
 * only because both paths are normalised first.
 */
const SEARCH = 'c:/program files/orvanta/rg/rg.exe';
const scope = {
  enginePath: 'c:/Program Files/ORVANTA/engine/opencode.exe',
  ripgrepDir: 'C:\\Program Files\\Orvanta\\rg\\',
  ownPid: 10,
};

const entry = (pid: number, ppid: number, path: string | null = null, created: number | null = null): ProcessEntry => ({
  pid,
  ppid,
  path,
  created,
});
/** The application with its own engine, and the engine of an earlier run with a search under way. */
const MACHINE = [
  entry(10, 1, 'C:\\Program Files\\Orvanta\\orvanta.exe', 500),
  entry(11, 10, ENGINE, 510),
  entry(12, 11, SEARCH, 520),
  entry(20, 9, ENGINE, 100),
  entry(21, 20, SEARCH, 110),
  entry(22, 21, 'C:\\Windows\\conhost.exe', 120),
  // Its parent was an earlier process of the engine's number.
  entry(30, 20, 'C:\\Windows\\notepad.exe', 50),
  entry(40, 1, 'C:\\Program Files\\Orvanta\\rg-other\\rg.exe', 100),
];

test('reads the list that the system gives, without what it can not use', () => {
  const row = { ProcessId: 4, ParentProcessId: 0, ExecutablePath: 'C:\\Документы\\a.exe', Created: 7 };
  // The row without a `ProcessId` is dropped by itself and doesn't spoil the list; the row without
  // path and creation time is kept, with null for both.
  expect(parseProcessList(JSON.stringify([row, { ParentProcessId: 4 }, { ProcessId: 5, ParentProcessId: 4 }]))).toEqual(
    [entry(4, 0, 'C:\\Документы\\a.exe', 7), entry(5, 4)],
  );
  expect(parseProcessList(JSON.stringify(row))).toHaveLength(1);
  expect(parseProcessList('Get-CimInstance : denied')).toEqual([]);
});

function recordKills(failing: readonly number[] = []) {
  const kills: string[] = [];
  const killPid = async (pid: number, withTree: boolean) => {
    // Recorded before the failure is thrown, so a kill that fails still counts as attempted.
    kills.push(withTree ? `${pid} with its tree` : `${pid}`);
    if (failing.includes(pid)) throw new Error(`no ${pid}`);
  };
  return { kills, killPid };
}

// Starting at 20 the tree grows to 21 and then 22, and is killed in reverse. Process 30 also names
// 20 as its parent, but it was created at 50 and 20 only at 100, so it is spared. Without a list
// the system has to find the tree from the root, which is no use once the root has ended.
test.each([
  { what: 'the whole tree', kills: ['22', '21', '20'] },
  { what: 'what an ended process has left', skipRoot: true, kills: ['22', '21'] },
  { what: 'the tree that the system finds, without a list', listed: false, kills: ['20 with its tree'] },
  { what: 'nothing of an ended process without a list', listed: false, skipRoot: true, kills: [] },
])('kills $what', async ({ kills: expected, listed = true, skipRoot = false }) => {
  const { kills, killPid } = recordKills();
  const listProcesses = async () => {
    if (listed) return MACHINE;
    throw new Error('denied');
  };
  expect(await killTree(20, 'win32', { killPid, listProcesses, skipRoot })).toBe(true);
  expect(kills).toEqual(expected);
});

test('fails where the process itself could not be killed, after all others were', async () => {
  const listProcesses = async () => MACHINE;
  const child = recordKills([21]);
  // A descendant that can't be killed doesn't fail the call; only the root's own kill decides.
  expect(await killTree(20, 'win32', { killPid: child.killPid, listProcesses })).toBe(true);
  const root = recordKills([20]);
  await expect(killTree(20, 'win32', { killPid: root.killPid, listProcesses })).rejects.toThrow('no 20');
  expect(root.kills).toHaveLength(3);
});

// Whether a run of the application has looked already is kept for the whole process.
beforeEach(() => {
  vi.resetModules();
});

test('ends the engines of earlier runs, once a run of the application', async () => {
  const { sweepOrphanEngines } = await import('./sweep-orphan-engines.ts');
  const warnings: string[] = [];
  const logger = { info() {}, warn: (message: string) => warnings.push(message), error() {} };
  // Only the first kill fails, which shows that the sweep goes on to the next orphan.
  const kill = vi.fn<(pid: number) => Promise<void>>().mockRejectedValueOnce(new Error('denied'));
  const listProcesses = vi
    .fn<() => Promise<readonly ProcessEntry[]>>()
    .mockRejectedValueOnce(new Error('busy'))
    .mockResolvedValue([...MACHINE, entry(50, 9, ENGINE)]);
  const sweep = (platform: NodeJS.Platform) => sweepOrphanEngines(scope, { platform, logger, listProcesses, kill });

  expect(await sweep('linux')).toBe('skipped');
  expect(await sweep('win32')).toBe('failed');
  expect(await sweep('win32')).toBe('done');
  expect(await sweep('win32')).toBe('done');
  // Two calls for four sweeps: `linux` returns before listing, the failed listing leaves the sweep
  // open for another try, the next one completes it, and the last finds it done.
  expect(listProcesses).toHaveBeenCalledTimes(2);
  // 11 and 12 descend from the application's own process 10. 21 is a match too, but its parent 20
  // is already chosen and takes it along. 40 lies in `rg-other`, which is not inside the `rg`
  // folder.
  expect(kill.mock.calls).toEqual([[20], [50]]);
  expect(warnings).toEqual([
    'Could not list processes to find orphaned engines: busy',
    'Could not kill orphaned engine process 20: denied',
    'Killed an orphaned engine process tree 50',
  ]);
});
