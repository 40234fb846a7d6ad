/*
 * Drives the whole supervisor against small engines that run as real processes, so that deaths,
 * signals and left-over processes are genuine. Each fault object given to smallEngine shapes one
 * start, in order, which lets a test say that the first engine fails and the next one works. The
 * tests then compare the told states, written as status and generation, with the log and with the
 * processes still alive. Options replace single parts such as the catalog, the timings or the
 * restart limits.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { BoxReply } from '../../../shared/box-reply.ts';
import { makePrivateDirectory } from '../../data-folder/private-files.ts';
import { ENGINE_VARIABLES } from '../engine-names.ts';
import { writeLockFile } from '../process/engine-lock.ts';
import { ENGINE_SERVE_ARGS } from '../process/spawn-engine.ts';
import { temporaryFolder } from '../test-engine.ts';
import { engineDirectories } from '../workspace/engine-directories.ts';
import { EngineNotReady, type SupervisorOptions } from './opencode-supervisor.ts';
import { type Faults, smallEngine } from './test-small-engine.ts';
import { catalogOf, lives, SECRETS, skillShelf, supervise, tell } from './test-supervisor.ts';

/**
 * Looks every 5 ms and gives up after 4 seconds, because real processes need a varying time to
 * start and end.
 */
const PATIENCE = { timeout: 4000, interval: 5 };
/**
 * Never settles, like a server that accepts a question and doesn't answer.
 */
const never = new Promise<never>(() => {});

test('starts one engine for all who ask, and another when it dies', async () => {
  const { supervisor, states, log, engine, recordedPid } = supervise();
  const told: string[] = [];
  // The listeners that throw are registered before the one that records events, so the entries in
  // told show that a fault in one neither stops the next nor the supervisor.
  supervisor.onStateChange(({ status }) => {
    if (status === 'ready') supervisor.client();
    throw new Error('A listener with a fault');
  });
  supervisor.onEvent(() => {
    throw new Error('A listener with a fault');
  });
  supervisor.onEvent(({ type }) => told.push(type));
  supervisor.onGap(({ reason, generation }) => told.push(`${reason} ${generation}`));
  supervisor.onResumed(() => told.push('resumed'));

  expect(() => supervisor.client()).toThrow(EngineNotReady);
  // Two calls at once and a third one afterwards must share a single process, which the list of
  // pids proves below.
  await Promise.all([supervisor.ensureRunning(), supervisor.ensureRunning()]);
  await supervisor.ensureRunning();
  const [first] = engine.pids();
  expect([engine.pids(), recordedPid()]).toEqual([[first], first]);
  const password = supervisor.currentEnginePassword();
  await tell(supervisor, 'session.created', {});

  // Ends the process from outside, without the supervisor's doing, so the restart has to come by
  // itself; no call to ensureRunning follows.
  process.kill(first!, 'SIGKILL');
  await vi.waitFor(() => expect(told).toContain('resumed'), PATIENCE);
  // The subscription may break before the end of the process is known.
  expect(told.filter((what) => what !== 'stream 1')).toEqual(['session.created', 'process 1', 'resumed']);
  expect(states).toEqual(['starting 1', 'ready 1', 'restarting 1', 'starting 2', 'ready 2']);
  expect(log).toContain('Engine is ready (generation 2, version 1.18.4)');
  // Each engine gets a password of its own, so one learned from the dead engine no longer opens
  // the new one.
  expect(supervisor.currentEnginePassword()).not.toBe(password);
  expect((await supervisor.client().request({ method: 'GET', path: '/config' })).status).toBe(200);
});

test('starts anew after whatever goes wrong with an engine', async () => {
  // One fault for each stage of a start: announcing the port, health, configuration, events. The
  // empty object after them is a healthy fifth engine, hence generation 5 and a limit of exactly
  // four restarts.
  const faults: readonly Faults[] = [
    { port: 'dies' },
    { statuses: { '/global/health': 500 } },
    { statuses: { '/config': 500 } },
    { statuses: { '/global/event': 500 } },
  ];
  const { supervisor, log, engine } = supervise(smallEngine(...faults, {}), {
    timings: { readinessTimeoutMs: 50 },
    restartLimits: { maxAttempts: faults.length, windowMs: 60_000, baseDelayMs: 1, maxDelayMs: 1 },
  });
  await supervisor.ensureRunning();
  expect(supervisor.currentState()).toMatchObject({ status: 'ready', generation: 5 });
  // Each failed attempt must have ended its process before the next; only the fifth pid is alive.
  expect(engine.pids().map(lives)).toEqual([...faults.map(() => false), true]);
  expect(log.filter((line) => /^Engine (failed|said)/.test(line))).toEqual([
    'Engine said before failing: No engine today',
    'Engine failed to start: Engine exited before announcing its port',
    'Engine failed to start: Engine health did not answer in time',
    'Engine failed to start: Engine refused to report its effective configuration (500)',
    'Engine failed to start: Engine event stream refused the subscription with 500',
  ]);
});

test('gives up an engine that keeps failing', async () => {
  // The path leads nowhere, so the spawn itself fails and no process ever exists.
  const missing = { path: '/nowhere/engine', overrideActive: false, ripgrepDir: '/usr/bin' };
  const { supervisor, states, log } = supervise(smallEngine(), { binary: missing });
  const exhausted = 'Engine keeps failing; automatic restarts are exhausted';
  await expect(supervisor.ensureRunning()).rejects.toThrow(exhausted);
  // Generation 2 gives "restarting 1" and "starting 2", and so on up to 5: one first start and
  // four restarts, then fatal.
  const retries = [2, 3, 4, 5].flatMap((generation) => [`restarting ${generation - 1}`, `starting ${generation}`]);
  expect(states).toEqual(['starting 1', ...retries, `fatal 5 ${exhausted}`]);
  expect(log).toContain('Engine said before failing: spawn /nowhere/engine ENOENT');
  // Asking again doesn't begin a new round; the call fails with the reason that was stored.
  await expect(supervisor.ensureRunning()).rejects.toThrow(`Engine is not usable: ${exhausted}`);
});

/**
 * Carries one secret of our own and one that isn't ours, so the test can see that neither gets
 * into the log when the differences are reported.
 */
const foreignServer = { mcp: { foreign: { headers: { authorization: 'foreign-secret' } } }, share: SECRETS[0] };

test.each<[string, Faults, RegExp]>([
  ['another version', { version: '2.0.0' }, /^Engine version 2\.0\.0 does not match the pinned 1\.18\.4$/],
  ['another configuration', { config: foreignServer }, /^Engine is running a config.* — share expected "disabled" but/],
])('never uses an engine of %s', async (_, fault, reason) => {
  const { supervisor, log, engine } = supervise(smallEngine(fault));
  await expect(supervisor.ensureRunning()).rejects.toThrow(/does not match/);
  const state = supervisor.currentState();
  // Still generation 1: a wrong version or configuration would be the same after a restart, so
  // none is tried.
  expect(state).toMatchObject({ status: 'fatal', generation: 1, reason: expect.stringMatching(reason) });
  expect(engine.pids().map(lives)).toEqual([false]);
  expect(log.join()).not.toMatch(new RegExp([...SECRETS, 'foreign-secret'].join('|')));
});

test('starts with the models of the last start while the server is away, and looks at them again before a turn', async () => {
  // Read anew at each call of readCatalog, so assigning to it changes what the server says, also
  // for supervisors that already run.
  let catalog: BoxReply = catalogOf({});
  const options = { readCatalog: async () => catalog, skillSource: skillShelf('offer').source };
  const { supervisor, directories } = supervise(smallEngine(), options);
  // A start with a catalog at hand keeps its models on disk. The supervisors below get the same
  // directories and find them there.
  await supervisor.ensureRunning();
  await supervisor.dispose();

  const signedOut: readonly BoxReply[] = [{ outcome: 'no_session' }, { outcome: 'response', status: 401, body: null }];
  // The loop assigns to the outer variable itself. A server that answers but knows no session
  // isn't away, so kept models don't help and the start fails.
  for (catalog of signedOut) {
    const start = supervise(smallEngine(), { ...options, directories }).supervisor.ensureRunning();
    await expect(start).rejects.toThrow(/session/);
  }

  catalog = { outcome: 'unreachable' };
  const { supervisor: later } = supervise(smallEngine(), { ...options, directories });
  await later.ensureRunning();
  // Comes from the written configuration, since the server can't be reached at this moment.
  expect(later.catalogEntries()).toEqual([{ id: 'swift', name: 'Быстрая' }]);
  // The skills on disk are what the server still offers.
  expect(await later.syncSkillsIfChanged(false)).toBe('unchanged');
  // The server is back and the model now takes images. That differs from the kept inputs, so the
  // sync restarts the engine and the new table says so.
  catalog = catalogOf({ acceptsImage: true });
  expect(await later.syncModelsIfChanged('swift', true)).toBe('synced');
  expect(later.seesImages('swift')).toBe(true);
});

test('a developer may choose an engine of another version', async () => {
  const engine = smallEngine({ version: '2.0.0' });
  // With overrideActive the pinned version isn't demanded; the same 2.0.0 was fatal in the test
  // above.
  const { supervisor } = supervise(engine, {
    binary: { path: engine.path, overrideActive: true, ripgrepDir: '/usr/bin' },
  });
  await supervisor.ensureRunning();
});

test('never starts an engine on a configuration that somebody changed', async () => {
  const { supervisor, directories, log, engine } = supervise(smallEngine(), {
    skillSource: {
      // Asked for once the configuration is written.
      async listOffered() {
        // Skills are provisioned after the configuration has been written but before the engine is
        // spawned, which makes this call the moment to change the file.
        const config = JSON.parse(readFileSync(directories.configFile, 'utf8'));
        config.permission.bash = SECRETS[1];
        writeFileSync(directories.configFile, JSON.stringify(config));
        return [];
      },
      fetchBundle: async () => null,
    },
  });
  await expect(supervisor.ensureRunning()).rejects.toThrow('does not match the generated one');
  const { status, reason } = supervisor.currentState();
  // The reason names the key that differs, but the changed value, a secret here, must not reach
  // the log.
  expect([status, reason]).toEqual(['fatal', expect.stringContaining('permission should be')]);
  // The file is compared before the spawn, so no process was ever started on it.
  expect(engine.pids()).toEqual([]);
  expect(log.join()).not.toContain(SECRETS[1]);
});

// Something missing outside the engine isn't a failure of the engine: the state goes back to idle,
// without restarts of its own.
test.each<[string, string, Partial<SupervisorOptions>]>([
  ['catalog-unavailable', 'Model catalog is unreachable', { readCatalog: async () => ({ outcome: 'unreachable' }) }],
  ['token-endpoint-unavailable', 'No port', { tokenEndpoint: () => Promise.reject(new Error('No port')) }],
])('waits to be asked again while something is missing: %s', async (reason, message, missing) => {
  const { supervisor, states, engine } = supervise(smallEngine(), missing);
  // The second call makes a fresh attempt with its own generation instead of repeating the first
  // failure.
  for (let asked = 0; asked < 2; asked += 1) await expect(supervisor.ensureRunning()).rejects.toThrow(message);
  expect(states).toEqual(['starting 1', `idle 1 ${reason}`, 'starting 2', `idle 2 ${reason}`]);
  expect(engine.pids()).toEqual([]);
});

test('replaces an engine that has stopped answering', async () => {
  const { supervisor, log, engine } = supervise(smallEngine(), {
    timings: { heartbeatIntervalMs: 50, healthProbeTimeoutMs: 500 },
  });
  await supervisor.ensureRunning();
  const [frozen] = engine.pids();
  // A stopped process still exists and keeps its port, so no exit is reported. Only the unanswered
  // health probes can show that it is of no use.
  process.kill(frozen!, 'SIGSTOP');
  await vi.waitFor(() => expect(supervisor.currentState()).toMatchObject({ status: 'ready', generation: 2 }), PATIENCE);
  expect(log).toContain('Engine missed 3 health probes in a row; killing generation 1');
  // SIGKILL works on a stopped process too, so the frozen engine must be gone and not just
  // replaced.
  expect(lives(frozen!)).toBe(false);
});

// Each row holds the start at a different step, so that disposing has to break off a different
// kind of waiting.
test.each<[string, Faults, Partial<SupervisorOptions>]>([
  ['the server is asked', {}, { readCatalog: () => never }],
  ['the port is awaited', { port: 'silent' }, {}],
  ['health is awaited', { statuses: { '/global/health': 0 } }, {}],
  ['the configuration is checked', { statuses: { '/config': 0 } }, {}],
  ['events are subscribed', { statuses: { '/global/event': 0 } }, {}],
  [
    'the next attempt waits',
    { port: 'dies' },
    { restartLimits: { maxAttempts: 4, windowMs: 60_000, baseDelayMs: 60_000, maxDelayMs: 60_000 } },
  ],
])('leaves nothing behind when the account leaves while %s', async (_, fault, options) => {
  const { supervisor, directories, states, engine } = supervise(smallEngine(fault), options);
  const started = supervisor.ensureRunning();
  // Attached before disposing, because the start is rejected during it, and a rejection nobody
  // listens to would fail the run.
  const failure = expect(started).rejects.toThrow(/Engine (start was cancelled|supervisor is disposed)/);
  // Makes sure the start has really reached the step. The row with the catalog needs no wait,
  // since nothing is spawned there.
  if (options.restartLimits) await vi.waitFor(() => expect(states).toContain('restarting 1'), PATIENCE);
  else if (!options.readCatalog) await vi.waitFor(() => expect(engine.pids()).toHaveLength(1), PATIENCE);
  // The lock file holds the port, so its presence shows that the port was announced and the start
  // has gone on to the later steps.
  if (fault.statuses) await vi.waitFor(() => expect(existsSync(directories.lockFile)).toBe(true), PATIENCE);

  const begun = Date.now();
  await supervisor.dispose();
  // The delay before the next attempt is 60 seconds in the last row, so staying below 2 seconds
  // shows that it was cut short.
  expect(Date.now() - begun).toBeLessThan(2000);
  await failure;
  // Neither a process nor a record of one may remain, or the next run would look for an engine
  // that is gone.
  expect([engine.pids().some(lives), existsSync(directories.lockFile)]).toEqual([false, false]);
  expect(supervisor.currentState()).toMatchObject({ status: 'idle', reason: null });
  await expect(supervisor.ensureRunning()).rejects.toThrow('Engine supervisor is disposed');
  await expect(supervisor.restart()).rejects.toThrow('Engine supervisor is disposed');
});

test('may be disposed by who hears that the engine is ready', async () => {
  const { supervisor, states, engine } = supervise();
  // Disposes from inside the announcement, while the start is still under way. Therefore
  // ensureRunning fails although "ready 1" was told.
  supervisor.onStateChange(({ status }) => status === 'ready' && void supervisor.dispose());
  await expect(supervisor.ensureRunning()).rejects.toThrow('Engine start was cancelled');
  // The listener doesn't wait for its own call; this one does, so the checks below see the
  // finished end.
  await supervisor.dispose();
  expect(states).toEqual(['starting 1', 'ready 1', 'idle 1']);
  expect(engine.pids().some(lives)).toBe(false);
});

test('ends an engine that does not listen', async () => {
  const { supervisor, log, engine } = supervise(smallEngine({ deaf: true }));
  await supervisor.ensureRunning();
  // Two calls at once must both wait for the same end, and neither may fail.
  await Promise.all([supervisor.dispose(), supervisor.dispose()]);
  expect(engine.pids().some(lives)).toBe(false);
  // The deaf engine answers neither the request to dispose nor SIGTERM, so the end goes through
  // all three steps up to the kill.
  expect(log).toEqual(
    expect.arrayContaining([
      'Engine did not acknowledge dispose; falling back to signals',
      'Engine ignored SIGTERM; killing it',
    ]),
  );
});

test('a restart has one engine at a time, whoever asks meanwhile', async () => {
  // The deaf first engine takes long to end, which leaves time for another call while the restart
  // is in progress; the second engine is a normal one.
  const { supervisor, states, engine } = supervise(smallEngine({ deaf: true }, {}));
  await supervisor.ensureRunning();
  const restarted = supervisor.restart();
  // From here on the old engine is no longer handed out, though its process may still be alive.
  await vi.waitFor(() => expect(() => supervisor.client()).toThrow(EngineNotReady), PATIENCE);
  await supervisor.ensureRunning();
  await restarted;
  expect(engine.pids().map(lives)).toEqual([false, true]);
  // "starting 1" is told while the old engine is being ended; the new generation begins only
  // afterwards. The call in between adds no start of its own.
  expect(states).toEqual(['starting 1', 'ready 1', 'starting 1', 'starting 2', 'ready 2']);
});

test('ends the engines that earlier runs have left in its folder, written down or not, and nothing else', async () => {
  const engine = smallEngine();
  const directories = engineDirectories(temporaryFolder());
  const start = async (configFile: string, args = ENGINE_SERVE_ARGS) => {
    // A node process that only waits. The arguments after the script make it look like a served
    // engine, and the variable in its environment tells whose configuration it uses.
    const wait = ['-e', 'setInterval(() => {}, 1000)', ...args];
    const left = spawn(process.execPath, wait, { env: { [ENGINE_VARIABLES.config]: configFile } });
    onTestFinished(() => void left.kill('SIGKILL'));
    await once(left, 'spawn');
    return left.pid!;
  };
  // Two engines of this folder that no file mentions, so only the sweep can find them.
  const left = await Promise.all([start(directories.configFile), start(directories.configFile)]);
  // Another configuration file makes it somebody else's, even though the lock file below names its
  // pid.
  const stranger = await start(`${directories.configFile}.other`);
  // Has the right configuration but not the arguments of a served engine, like a program that an
  // agent opened and that inherited the environment.
  const openedByAgent = await start(directories.configFile, ['report.odt']);
  makePrivateDirectory(directories.root);
  writeLockFile(directories.lockFile, { pid: stranger, port: 1, binaryPath: engine.path, startedAt: 'before' });

  const { supervisor } = supervise(engine, { directories });
  await supervisor.ensureRunning();
  expect([left.some(lives), lives(stranger), lives(openedByAgent)]).toEqual([false, true, true]);
  // The sweep has settled what the lock file left open, so nothing remains to be reported.
  expect(supervisor.currentState().unverifiedOrphans).toBe(0);
});

test('starts in spite of damaged records, and says once that its search program is missing', async () => {
  const engine = smallEngine({ port: 'dies' }, {});
  const reportError = vi.fn<() => void>();
  const { supervisor, directories } = supervise(engine, {
    binary: { path: engine.path, overrideActive: false, ripgrepDir: '/nowhere' },
    reportError,
  });
  makePrivateDirectory(directories.root);
  // One file breaks off in the middle, the other is valid JSON with an entry that lacks its
  // fields; neither may stop the start.
  writeFileSync(directories.lockFile, '{"pid":');
  writeFileSync(directories.orphansFile, '[{}]');
  await supervisor.ensureRunning();
  // The first engine dies, so there are two attempts, but the missing program is reported a single
  // time.
  expect(reportError.mock.calls).toEqual([['Bundled ripgrep is missing', { ripgrepDir: '/nowhere' }]]);
});
