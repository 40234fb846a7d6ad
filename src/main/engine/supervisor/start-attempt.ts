/*
 * Takes one start of the engine from writing its workspace to a process that has been checked, and
 * only then hands it over. The closures of `createStartAttempt` run in a fixed order: prepare,
 * spawn, connect, prove, follow, then `take`. The result of the workspace write travels along,
 * because both the file on disk and the engine's own report are compared with it. Failures leave
 * as exceptions, and their class matters: the start road stops at `EngineUnusable`, but goes on
 * trying after a plain `Error`.
 */
import { readFile } from 'node:fs/promises';
import { CLIENT_MISFIT } from '../../../engine-plugin/client-check.ts';
import { messageOf } from '../../../shared/message-of.ts';
import { pause, unlessAborted } from '../../time/clock.ts';
import { describeMismatches } from '../configuration/config-mismatch.ts';
import { verifyEffectiveConfig } from '../configuration/verify-effective-config.ts';
import { verifyWrittenConfig } from '../configuration/verify-written-config.ts';
import {
  ENGINE_CONFIG_PATH,
  ENGINE_SKILL_PATH,
  EngineClient,
  type EngineHealth,
  type EngineReply,
} from '../connection/engine-client.ts';
import { PINNED_OPENCODE_VERSION } from '../engine-version.ts';
import type { EngineEvents } from '../events/engine-events.ts';
import type { LeftOverEngines } from '../process/left-over-engines.ts';
import { ENGINE_LOOPBACK_HOST, type SpawnedEngine, spawnEngine } from '../process/spawn-engine.ts';
import { terminate } from '../process/terminate.ts';
import type { SkillsOnDisk } from '../skills/provisioned-skills.ts';
import { buildEngineEnv } from '../workspace/engine-env.ts';
import type { EngineWorkspace, WrittenWorkspace } from './engine-workspace.ts';
import type { AskAboutFolder } from './folder-check.ts';
import type { TimePhase } from './phase-timing.ts';
import type { ReadyEngine } from './running-engine.ts';
import { EngineUnusable } from './start-failures.ts';
import type { EngineTimings, SupervisorOptions } from './supervisor-options.ts';

interface StartAttemptDeps {
  readonly options: SupervisorOptions;
  readonly timings: EngineTimings;
  readonly leftOvers: LeftOverEngines;
  readonly workspace: EngineWorkspace;
  readonly skills: SkillsOnDisk;
  readonly events: EngineEvents;
  readonly ask: AskAboutFolder;
  readonly timePhase: TimePhase;
  /** Makes the secret that opens the next engine. */
  drawPassword(): string;
}

/** Takes the engine over at the very moment in which it has passed every proof. */
type TakeEngine = (engine: ReadyEngine, version: string) => void;

type StartAttempt = (generation: number, cancelled: AbortSignal, take: TakeEngine) => Promise<void>;

/**
 * One attempt to start: the engine's world is written anew, the engine started in it, and proved to be the one that was
 * meant before anybody may use it. Whatever ends the attempt, no process of it is left.
 */
export function createStartAttempt(deps: StartAttemptDeps): StartAttempt {
  const { options, timings, leftOvers, workspace, skills, events, ask, timePhase } = deps;
  const { directories, binary, home, platform, engineOutput, logger } = options;

  const prepare = async (cancelled: AbortSignal) => {
    await leftOvers.evict(cancelled);
    // The eviction is over before anything is written, while the sweep is only begun here and runs
    // beside the write. It is awaited before the file is proved, so neither is still going on when
    // the engine is spawned.
    const swept = leftOvers.sweep(cancelled);
    const written = await timePhase('writeWorkspace', () => workspace.write(cancelled));
    await swept;
    await proveConfigFile(directories.configFile, written);
    // Last way out that costs nothing: once `spawn` has run, leaving means ending a process too.
    cancelled.throwIfAborted();
    return written;
  };

  const spawn = (serverPassword: string) => {
    const { ripgrepDir } = binary;
    // The engine talks to the same server as the application.
    const { SystemRoot: systemRoot, NODE_EXTRA_CA_CERTS: authorities } = process.env;
    return spawnEngine({
      binaryPath: binary.path,
      cwd: directories.cwd,
      env: buildEngineEnv({ directories, home, serverPassword, platform, systemRoot, ripgrepDir, authorities }),
      onOutput(stream, line) {
        engineOutput?.info(line, { stream });
        // `engineOutput` may be absent, so a misfit is reported through `logger` as well. The
        // match is on a part of the line, and the constant is logged in place of the line.
        if (line.includes(CLIENT_MISFIT)) logger.error(CLIENT_MISFIT);
      },
    });
  };

  const connect = async (spawned: SpawnedEngine, password: string, cancelled: AbortSignal) => {
    const announced = spawned.port(timings.portTimeoutMs);
    // Waits on `cancelled` alone, since the signal from `endOfStart` is made only after the port
    // is known.
    const port = await timePhase('spawn-to-listening', () => unlessAborted(cancelled, announced));
    // The record needs the port, so an engine that never announces one is not remembered. The
    // `forget` after a failure therefore also runs for engines that were never recorded.
    leftOvers.remember(spawned, port);
    return new EngineClient(`http://${ENGINE_LOOPBACK_HOST}:${port}`, password);
  };

  // Health comes first, and the version is settled before the configuration is compared. Each wait
  // is wrapped in `over`, so an engine that dies ends the proof at once and not at some timeout.
  const prove = async (client: EngineClient, written: WrittenWorkspace, over: AbortSignal) => {
    const { version } = await timePhase('health', () => unlessAborted(over, awaitHealth(client, timings, over)));
    proveVersion(version, options);
    const config = await unlessAborted(over, ask(client, ENGINE_CONFIG_PATH, directories.cwd));
    proveEffectiveConfig(config, written);
    await unlessAborted(
      over,
      skills.keepListed(() => ask(client, ENGINE_SKILL_PATH, directories.cwd)),
    );
    return { version, config: config.body };
  };

  const follow = async (client: EngineClient, generation: number, over: AbortSignal) => {
    const stream = client.subscribeEvents({
      logger,
      onEvent: events.tell,
      onGap: () => events.tellGap({ reason: 'stream', generation }),
      onResumed: events.tellFlowing,
    });
    try {
      await unlessAborted(over, stream.start());
      // The start may have been cancelled, or the engine have ended, just as the stream opened;
      // without this look a dead engine could be handed over.
      over.throwIfAborted();
      return stream;
    } catch (error) {
      // The caller gets no stream when this fails, so nobody else could stop it.
      stream.stop();
      throw error;
    }
  };

  return async (generation, cancelled, take) => {
    // Stays outside the `try`, as there is no process to end yet if it fails.
    const written = await prepare(cancelled);
    const password = deps.drawPassword();
    const spawned = spawn(password);
    try {
      const client = await connect(spawned, password, cancelled);
      const over = endOfStart(spawned, cancelled);
      const { version, config } = await prove(client, written, over);
      const stream = await follow(client, generation, over);
      // Runs inside the `try`: should `take` throw, the engine is terminated like after any other
      // failure.
      take({ generation, spawned, client, stream, config }, version);
    } catch (error) {
      const said = spawned.diagnostics().trim();
      // The engine's last words explain a failure, but after a cancellation its end was wanted and
      // they are left out of the log.
      if (said && !cancelled.aborted) logger.error(`Engine said before failing: ${said}`);
      // The engine is forgotten only after it was terminated; the other way round, a process that
      // outlives a failed termination would have lost its record. Since both come before the
      // rethrow, the next attempt doesn't begin beside this engine.
      await terminate(spawned, timings.shutdownGraceMs, logger, platform);
      leftOvers.forget(spawned);
      throw error;
    }
  };
}

/** Aborted when the start is cancelled or its engine ends: there is nothing more to wait for. */
function endOfStart({ exited }: SpawnedEngine, cancelled: AbortSignal): AbortSignal {
  // Whichever cause comes first sets the reason for good, because a second `abort` on the same
  // controller changes nothing.
  const over = new AbortController();
  const cancel = () => over.abort(cancelled.reason);
  cancelled.addEventListener('abort', cancel);
  // A signal that is already aborted doesn't fire its event again, so a cancellation from before
  // the listener was added is picked up here.
  if (cancelled.aborted) cancel();
  void exited.then(() => over.abort(new Error('Engine exited while it was being started')));
  return over.signal;
}

/**
 * Probes at least once, then at intervals until the engine is healthy. The deadline is looked at
 * only between probes, so the wait can run past it: with the default timings, a probe begun at
 * 9,900 ms may take 2,500 ms and fail the start at about 12,400 ms, not at 10,000.
 */
async function awaitHealth(client: EngineClient, timings: EngineTimings, over: AbortSignal): Promise<EngineHealth> {
  const deadline = Date.now() + timings.readinessTimeoutMs;
  for (;;) {
    const health = await client.health(timings.healthProbeTimeoutMs);
    if (health?.healthy) return health;
    if (over.aborted || Date.now() >= deadline) throw new Error('Engine health did not answer in time');
    await pause(timings.readinessIntervalMs, over);
  }
}

// Each of these fails with `EngineUnusable` where the engine is not the one that was meant, or would not do what it was
// told.

/** Nobody has changed the configuration since it was written. */
async function proveConfigFile(path: string, { config, secrets }: WrittenWorkspace): Promise<void> {
  const unreadable = 'Engine config file could not be read back before start';
  const text = await readFile(path, 'utf8').catch((error: unknown) => {
    // An unreadable file counts as unusable, so the start road turns fatal and makes no further
    // attempt.
    throw new EngineUnusable(unreadable, `${unreadable}: ${messageOf(error)}`);
  });
  const mismatches = verifyWrittenConfig(text, config, secrets);
  if (mismatches.length === 0) return;
  const differences = mismatches.map(
    ({ key, expected, actual }) => `${key} should be ${expected} but the file has ${actual}`,
  );
  // The first text becomes the error's message, the second its `reason`, which the start road
  // publishes with the fatal state.
  throw new EngineUnusable(
    'Engine config file on disk does not match the generated one',
    `The engine config on disk is not the one Orvanta wrote — ${differences.join('; ')}`,
  );
}

type VersionProofDeps = Pick<SupervisorOptions, 'binary' | 'pinnedVersion' | 'logger'>;

/**
 * Compares the exact strings: with 1.2.3 pinned, 1.2.4 is refused just as 2.0.0 is. Under an
 * active override the same difference only leaves a warning. The built-in pin applies when the
 * options name none.
 */
function proveVersion(
  version: string,
  { binary, pinnedVersion = PINNED_OPENCODE_VERSION, logger }: VersionProofDeps,
): void {
  if (version === pinnedVersion) return;
  if (!binary.overrideActive) {
    throw new EngineUnusable(
      'Engine version does not match the pinned one',
      `Engine version ${version} does not match the pinned ${pinnedVersion}`,
    );
  }
  logger.warn(
    `Engine version ${version} differs from the pinned ${pinnedVersion}; accepted because the development override is active`,
  );
}

/** Nothing on this machine was merged over the configuration; `answer` is the engine's own account of it. */
function proveEffectiveConfig({ status, body }: EngineReply, { config, secrets }: WrittenWorkspace): void {
  // A plain `Error` on purpose of the retry rule: a refused answer proves nothing about the
  // configuration, so another attempt is allowed, unlike after a mismatch below.
  if (status !== 200) throw new Error(`Engine refused to report its effective configuration (${status})`);
  const mismatches = verifyEffectiveConfig(config, body, secrets);
  if (mismatches.length === 0) return;
  throw new EngineUnusable(
    'Engine effective configuration does not match the generated one',
    `Engine is running a configuration Orvanta did not write — ${describeMismatches(mismatches)}`,
  );
}
