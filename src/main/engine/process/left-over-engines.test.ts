import { expect, test, vi } from 'vitest';
import { killOrphanEngine } from './left-over-engines.ts';

const lock = { pid: 77, port: 1, binaryPath: '/opt/engine', startedAt: 'before' };
const failsWith = (code: string) => () => {
  throw Object.assign(new Error(`kill ${code}`), { code });
};

test.each([
  { verdict: 'absent', platform: 'darwin', isAlive: () => false, warning: null },
  { verdict: 'unverifiable', platform: 'darwin', warning: 'this platform has no supported way to confirm it is' },
  { verdict: 'unverifiable', commandLineOf: () => '/bin/other', warning: 'it does not look like the Orvanta engine' },
  { verdict: 'killed', warning: 'Killed an orphaned engine process 77' },
  { verdict: 'absent', kill: failsWith('ESRCH'), warning: null },
  { verdict: 'unverifiable', kill: failsWith('EPERM'), warning: 'Left process 77 alone: kill EPERM' },
] as const)('a left-over engine is $verdict ($warning)', ({ verdict, warning, ...deps }) => {
  const warn = vi.fn<(message: string) => void>();
  const outcome = killOrphanEngine(lock, {
    platform: 'linux',
    logger: { info() {}, warn, error() {} },
    isAlive: () => true,
    commandLineOf: () => 'node /opt/engine serve',
    kill() {},
    ...deps,
  });
  expect(outcome).toBe(verdict);
  if (warning) expect(warn).toHaveBeenCalledExactlyOnceWith(expect.stringContaining(warning));
  else expect(warn).not.toHaveBeenCalled();
});
