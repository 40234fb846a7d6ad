import { type ChildProcess, spawn } from 'node:child_process';

/** The system's own: the first in the path may not see the system's packages. */
const PYTHON = '/usr/bin/python3';
const NOBODY = 65_534;
const FOLDER = '/work';
const FOLDER_BYTES = 256 * 1024 * 1024;
const SHARED_MEMORY_BYTES = 16 * 1024 * 1024;

/** No network, no rights, nothing to read but Python and its packages, and two small folders to write in. */
const WALLS = [
  ...['--unshare-all', '--new-session', '--die-with-parent', '--clearenv', '--cap-drop', 'ALL'],
  ...['--uid', `${NOBODY}`, '--gid', `${NOBODY}`],
  // Within walls of its own making a cell would have rights again, and mount more memory than it may use.
  ...['--unshare-user', '--disable-userns'],
  ...['--ro-bind', '/usr/lib', '/usr/lib', '--ro-bind-try', '/usr/lib64', '/usr/lib64'],
  ...['--symlink', 'usr/lib', '/lib', '--symlink', 'usr/lib64', '/lib64'],
  ...['--ro-bind', PYTHON, PYTHON, '--ro-bind-try', '/usr/share/zoneinfo', '/usr/share/zoneinfo'],
  // Where numpy finds its mathematics.
  ...['--ro-bind-try', '/etc/alternatives', '/etc/alternatives'],
  ...['--dev', '/dev', '--remount-ro', '/dev'],
  // Without it Python has no locks for pools of threads.
  ...['--size', `${SHARED_MEMORY_BYTES}`, '--tmpfs', '/dev/shm'],
  ...['--size', `${FOLDER_BYTES}`, '--tmpfs', FOLDER, '--chdir', FOLDER, '--remount-ro', '/'],
  ...['--setenv', 'HOME', FOLDER, '--setenv', 'TMPDIR', FOLDER, '--setenv', 'OPENBLAS_NUM_THREADS', '1'],
];

/** Where memory runs short, a cell goes first; and it leaves the processor to others. */
const START = 'echo 1000 > /proc/self/oom_score_adj; exec nice -n 10 bwrap "$@"';

/** It sees no file of this program. */
const READ_PROGRAM =
  'import json; commands = open(3, encoding="utf-8"); exec(compile(json.loads(commands.readline()), "cells", "exec"))';

/**
 * Starts Python behind its walls, with pipes 3 and 4 of its own. The first line of pipe 3 is its program, as JSON.
 * Without bubblewrap or Python it ends at once.
 */
export function startSandboxedPython(): ChildProcess {
  return spawn('/bin/sh', ['-c', START, 'sh', ...WALLS, PYTHON, '-I', '-c', READ_PROGRAM], {
    stdio: ['ignore', 'pipe', 'pipe', 'pipe', 'pipe'],
    cwd: '/',
    // Otherwise a server that runs as root would have a process of root behind the walls.
    ...(process.getuid?.() === 0 && { uid: NOBODY, gid: NOBODY }),
  });
}
