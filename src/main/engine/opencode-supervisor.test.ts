/*
 * Runs the supervisor against real processes and a real lock file: a shared start, a restart after
 * a kill, disposal, a failing start and what an earlier run left. One helper builds each
 * supervisor, records its states and log lines, and puts it in a shared list that is disposed of
 * after each test.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { readLockFile, writeLockFile } from './engine-lock.ts';
import { OpencodeSupervisor } from './opencode-supervisor.ts';
import { temporaryFolder, testEngine } from './test-engine.ts';

const PATIENCE = { timeout: 4000, interval: 5 };
const supervisors: OpencodeSupervisor[] = [];
afterEach(async () => {
  // Splicing empties the list as it hands the supervisors over, so the next test doesn't dispose
  // of them again.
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
    onState: ({ status }) => states.push(status),
    onEvent: () => {
      throw new Error('A listener with a fault');
    },
    onResumed,
  });
  supervisors.push(supervisor);
  const lockFile = join(folder, 'instance.lock');
  // Read anew at each call, since a restart brings another process. 0 stands for no lock and must
  // not reach process.kill, which takes 0 for the caller's own process group.
  return { supervisor, states, log, onResumed, lockFile, enginePid: () => readLockFile(lockFile)?.pid ?? 0 };
}

/**
 * A killed process keeps its entry in /proc until its parent reaps it, but with an empty command
 * line, so the entry alone proves nothing.
 */
const lives = (pid: number) => existsSync(`/proc/${pid}/cmdline`) && readFileSync(`/proc/${pid}/cmdline`).length > 0;

test('starts one engine for all who ask, and another after it died', async () => {
  const { supervisor, states, log, onResumed, enginePid } = await supervise();
  expect(supervisor.client()).toBeNull();
  // Neither call waits for the other; generation 1 in both answers shows that they share one
  // start.
  const answers = await Promise.all([supervisor.ensure(), supervisor.ensure()]);
  expect(answers.map(({ status, generation }) => [status, generation])).toEqual([
    ['ready', 1],
    ['ready', 1],
  ]);
  expect(await supervisor.client()?.health(1000)).toEqual({ healthy: true, version: '1.18.4' });

  process.kill(enginePid(), 'SIGKILL');
  await vi.waitFor(
    () => expect(supervisor.state()).toMatchObject({ status: 'idle', reason: 'Engine exited' }),
    PATIENCE,
  );
  expect(supervisor.client()).toBeNull();
  expect(onResumed).not.toHaveBeenCalled();

  expect((await supervisor.ensure()).status).toBe('ready');
  expect(onResumed).toHaveBeenCalledOnce();
  expect(states).toEqual(['starting', 'ready', 'idle', 'starting', 'ready']);
  expect(log).toContain('Engine is ready (generation 2, version 1.18.4)');
});

test('leaves no process and no lock behind, also when it is disposed during a start', async () => {
  for (const moment of ['ready', 'starting']) {
    const { supervisor, enginePid, lockFile } = await supervise();
    const started = supervisor.ensure();
    if (moment === 'ready') await started;
    const pid = enginePid();
    await supervisor.dispose();
    // A start cut short may not have written its lock yet: pid is then 0 and there is no process
    // to look for.
    expect(pid !== 0 && lives(pid)).toBe(false);
    expect(existsSync(lockFile)).toBe(false);
    expect(await supervisor.ensure()).toMatchObject({ status: 'idle', reason: null });
  }
});

test('says why an engine can not be started', async () => {
  const missing = await supervise({ binaryPath: '/nowhere/engine' });
  expect(await missing.supervisor.ensure()).toMatchObject({
    status: 'idle',
    reason: 'Engine exited before announcing its port',
  });
  expect(missing.log).toContain('Engine said before failing: spawn /nowhere/engine ENOENT');
});

test('ends an engine that an earlier run left, and no other program of that number', async () => {
  const binaryPath = await testEngine();
  for (const [command, ends] of [
    [binaryPath, true],
    ['another program', false],
  ] as const) {
    const folder = temporaryFolder();
    // Both rounds run node; only the last argument differs, which puts the engine's path or other
    // words into the command line.
    const left = spawn(process.execPath, ['-e', 'setInterval(() => {}, 1000)', command]);
    // Listens before the supervisor starts, as the exit comes during ensure and a later listener
    // would miss it.
    const gone = once(left, 'exit');
    await once(left, 'spawn');
    writeLockFile(join(folder, 'instance.lock'), { pid: left.pid!, port: 1, binaryPath, startedAt: 'before' });
    const { supervisor } = await supervise({ folder });
    expect((await supervisor.ensure()).status).toBe('ready');
    // kill answers true only if the signal could be sent, so the other program was still running
    // until here.
    if (ends) expect(await gone).toEqual([null, 'SIGKILL']);
    else expect(left.kill()).toBe(true);
  }
});

test('starts in spite of a damaged lock', async () => {
  const folder = temporaryFolder();
  writeFileSync(join(folder, 'instance.lock'), '{"pid":');
  const { supervisor } = await supervise({ folder });
  expect((await supervisor.ensure()).status).toBe('ready');
});
