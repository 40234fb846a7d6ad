import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { readLockFile, writeLockFile } from '../process/engine-lock.ts';
import { temporaryFolder, testEngine } from '../test-engine.ts';
import { EngineNotReady, OpencodeSupervisor } from './opencode-supervisor.ts';

const PATIENCE = { timeout: 4000, interval: 5 };
const supervisors: OpencodeSupervisor[] = [];
afterEach(async () => {
  await Promise.all(supervisors.splice(0).map((supervisor) => supervisor.dispose()));
});

async function supervise({ binaryPath = '', folder = temporaryFolder() } = {}) {
  const states: string[] = [];
  const log: string[] = [];
  const write = (message: string) => log.push(message);
  const onResumed = vi.fn<() => void>();
  const supervisor = new OpencodeSupervisor({
    binaryPath: binaryPath || (await testEngine()),
    folder,
    logger: { info: write, warn: write, error: write },
    output: { info: write, warn: write, error: write },
  });
  supervisor.onStateChange(({ status }) => states.push(status));
  supervisor.onEvent(() => {
    throw new Error('A listener with a fault');
  });
  supervisor.onResumed(onResumed);
  supervisors.push(supervisor);
  const lockFile = join(folder, 'instance.lock');
  return { supervisor, states, log, onResumed, lockFile, enginePid: () => readLockFile(lockFile)?.pid ?? 0 };
}

const lives = (pid: number) => existsSync(`/proc/${pid}/cmdline`) && readFileSync(`/proc/${pid}/cmdline`).length > 0;

test('starts one engine for all who ask, and another after it died', async () => {
  const { supervisor, states, log, onResumed, enginePid } = await supervise();
  expect(() => supervisor.client()).toThrow(EngineNotReady);
  await Promise.all([supervisor.ensureRunning(), supervisor.ensureRunning()]);
  expect(supervisor.currentState()).toMatchObject({ status: 'ready', generation: 1 });
  expect(await supervisor.client().health(1000)).toEqual({ healthy: true, version: '1.18.4' });

  process.kill(enginePid(), 'SIGKILL');
  await vi.waitFor(
    () => expect(supervisor.currentState()).toMatchObject({ status: 'idle', reason: 'Engine exited' }),
    PATIENCE,
  );
  expect(() => supervisor.client()).toThrow(EngineNotReady);
  expect(onResumed).not.toHaveBeenCalled();

  await supervisor.ensureRunning();
  expect(onResumed).toHaveBeenCalledOnce();
  expect(states).toEqual(['starting', 'ready', 'idle', 'starting', 'ready']);
  expect(log).toContain('Engine is ready (generation 2, version 1.18.4)');
});

test('leaves no process and no lock behind, also when it is disposed during a start', async () => {
  for (const moment of ['ready', 'starting']) {
    const { supervisor, enginePid, lockFile } = await supervise();
    const started = supervisor.ensureRunning().catch(() => {});
    if (moment === 'ready') await started;
    const pid = enginePid();
    await supervisor.dispose();
    expect(pid !== 0 && lives(pid)).toBe(false);
    expect(existsSync(lockFile)).toBe(false);
    await expect(supervisor.ensureRunning()).rejects.toThrow('Engine supervisor is disposed');
    expect(supervisor.currentState()).toMatchObject({ status: 'idle', reason: null });
  }
});

test('says why an engine can not be started', async () => {
  const missing = await supervise({ binaryPath: '/nowhere/engine' });
  const reason = 'Engine exited before announcing its port';
  await expect(missing.supervisor.ensureRunning()).rejects.toThrow(reason);
  expect(missing.supervisor.currentState()).toMatchObject({ status: 'idle', reason });
  expect(missing.log).toContain('Engine said before failing: spawn /nowhere/engine ENOENT');
});

test('ends an engine that an earlier run left, and no other program of that number', async () => {
  const binaryPath = await testEngine();
  for (const [command, ends] of [
    [binaryPath, true],
    ['another program', false],
  ] as const) {
    const folder = temporaryFolder();
    const left = spawn(process.execPath, ['-e', 'setInterval(() => {}, 1000)', command]);
    const gone = once(left, 'exit');
    await once(left, 'spawn');
    writeLockFile(join(folder, 'instance.lock'), { pid: left.pid!, port: 1, binaryPath, startedAt: 'before' });
    const { supervisor } = await supervise({ folder });
    await supervisor.ensureRunning();
    if (ends) expect(await gone).toEqual([null, 'SIGKILL']);
    else expect(left.kill()).toBe(true);
  }
});

test('starts in spite of a damaged lock', async () => {
  const folder = temporaryFolder();
  writeFileSync(join(folder, 'instance.lock'), '{"pid":');
  const { supervisor } = await supervise({ folder });
  await supervisor.ensureRunning();
});
