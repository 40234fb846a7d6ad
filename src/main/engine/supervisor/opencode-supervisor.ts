import { randomBytes } from 'node:crypto';
import { homedir } from 'node:os';
import { setTimeout as pause } from 'node:timers/promises';
import { createListeners, type Dispose, type Listeners } from '../../../platform/listeners.ts';
import type { EngineEvent } from '../../../shared/engine-event.ts';
import type { EngineStatus, PublicEngineState } from '../../../shared/engine-state.ts';
import { messageOf } from '../../../shared/message-of.ts';
import type { Logger } from '../../shell/log/logger.ts';
import { EngineClient, type EngineHealth } from '../connection/engine-client.ts';
import type { EngineEventStream } from '../connection/engine-event-stream.ts';
import { clearLockFile, readLockFile, readOrphanFile, writeLockFile, writeOrphanFile } from '../process/engine-lock.ts';
import { killOrphanEngine } from '../process/kill-orphan-engine.ts';
import { ENGINE_LOOPBACK_HOST, type SpawnedEngine, spawnEngine } from '../process/spawn-engine.ts';
import { terminate } from '../process/terminate.ts';
import { type EngineDirectories, engineDirectories, makeEngineDirectories } from '../workspace/engine-directories.ts';
import { buildEngineEnv } from '../workspace/engine-env.ts';

const PASSWORD_BYTES = 32;
const PORT_TIMEOUT_MS = 20_000;
const READINESS_TIMEOUT_MS = 10_000;
const READINESS_INTERVAL_MS = 200;
const HEALTH_PROBE_TIMEOUT_MS = 2500;
const SHUTDOWN_GRACE_MS = 4000;

export interface EngineState extends PublicEngineState {
  /** Counts the starts of this account's engine. */
  readonly generation: number;
}

export interface SupervisorOptions {
  /** The engine executable. */
  readonly binaryPath: string;
  /** The engine's own tree of folders for this account. */
  readonly folder: string;
  readonly logger: Logger;
  /** Takes what the engine itself says. */
  readonly output: Logger;
}

/** Events are being missed: the subscription broke, or the engine ended. */
export interface EngineGap {
  readonly reason: 'stream' | 'process';
  readonly generation: number;
}

/** The engine was asked something while it isn't ready. */
export class EngineNotReady extends Error {
  constructor() {
    super('Engine is not ready; call ensureRunning() first');
    this.name = 'EngineNotReady';
  }
}

/**
 * Owns one account's engine: starts it on demand, knows when it is usable, and ends it with the account. Listeners of one
 * kind are called in the order in which they came.
 */
export class OpencodeSupervisor {
  readonly #options: SupervisorOptions;
  readonly #states: Listeners<EngineState>;
  readonly #events: Listeners<EngineEvent>;
  readonly #gaps: Listeners<EngineGap>;
  readonly #resumptions: Listeners;
  readonly #directories: EngineDirectories;
  #state: EngineState = { status: 'idle', reason: null, generation: 0 };
  #password: string | null = null;
  #startup: Promise<void> | null = null;
  #spawned: SpawnedEngine | null = null;
  #client: EngineClient | null = null;
  #missedEvents = false;
  #disposed = false;

  constructor(options: SupervisorOptions) {
    this.#options = options;
    this.#directories = engineDirectories(options.folder);
    // A listener's fault must cost neither the event stream nor a healthy engine.
    const onFault = (error: unknown) =>
      options.logger.error(`An engine listener failed: ${error instanceof Error ? error.stack : error}`);
    this.#states = createListeners(onFault);
    this.#events = createListeners(onFault);
    this.#gaps = createListeners(onFault);
    this.#resumptions = createListeners(onFault);
  }

  currentState(): EngineState {
    return this.#state;
  }

  onStateChange(listener: (state: EngineState) => void): Dispose {
    return this.#states.add(listener);
  }

  onEvent(listener: (event: EngineEvent) => void): Dispose {
    return this.#events.add(listener);
  }

  onGap(listener: (gap: EngineGap) => void): Dispose {
    return this.#gaps.add(listener);
  }

  /** Events flow again after a gap: whoever follows a turn reads it again. */
  onResumed(listener: () => void): Dispose {
    return this.#resumptions.add(listener);
  }

  /** Made for this start of the engine; reports are searched for it before they leave the machine. */
  currentEnginePassword(): string | null {
    return this.#password;
  }

  /** Fails with `EngineNotReady`. */
  client(): EngineClient {
    if (!this.#client) throw new EngineNotReady();
    return this.#client;
  }

  /** Starts the engine unless it runs; fails when it could not be started. */
  async ensureRunning(): Promise<void> {
    if (this.#client) return;
    if (this.#disposed) throw new Error('Engine supervisor is disposed');
    this.#startup ??= this.#start().finally(() => {
      this.#startup = null;
    });
    await this.#startup;
    if (!this.#client) throw new Error(this.#state.reason ?? 'Engine start was cancelled');
  }

  async dispose(): Promise<void> {
    this.#disposed = true;
    this.#client = null;
    if (this.#spawned) await terminate(this.#spawned, SHUTDOWN_GRACE_MS, this.#options.logger);
    await this.#startup;
    this.#publish('idle', null);
  }

  async #start(): Promise<void> {
    const { logger } = this.#options;
    const generation = this.#state.generation + 1;
    this.#state = { ...this.#state, generation };
    this.#publish('starting', null);
    let stream: EngineEventStream | null = null;
    try {
      this.#evictOrphans();
      makeEngineDirectories(this.#directories);
      const password = randomBytes(PASSWORD_BYTES).toString('hex');
      this.#password = password;
      const spawned = this.#spawn(password);
      this.#spawned = spawned;
      const port = await spawned.port(PORT_TIMEOUT_MS);
      this.#rememberLock(spawned, port);

      const client = new EngineClient(`http://${ENGINE_LOOPBACK_HOST}:${port}`, password);
      const { version } = await this.#awaitHealth(client, spawned);
      stream = client.subscribeEvents({
        logger,
        onEvent: this.#events.tell,
        onGap: () => this.#gaps.tell({ reason: 'stream', generation }),
        onResumed: () => this.#resumptions.tell(),
      });
      await stream.start();
      if (spawned.hasExited() || this.#disposed) throw new Error('Engine exited while it was being started');

      this.#client = client;
      void spawned.exited.then(() => this.#handleExit(generation, stream));
      this.#publish('ready', null);
      logger.info(`Engine is ready (generation ${generation}, version ${version})`);
      if (this.#missedEvents) this.#resumptions.tell();
      this.#missedEvents = false;
    } catch (error) {
      const reason = messageOf(error);
      stream?.stop();
      await this.#abandon();
      if (this.#disposed) return;
      logger.error(`Engine failed to start: ${reason}`);
      this.#publish('idle', reason);
    }
  }

  #spawn(serverPassword: string): SpawnedEngine {
    const { binaryPath, output } = this.#options;
    return spawnEngine({
      binaryPath,
      cwd: this.#directories.cwd,
      env: buildEngineEnv({
        directories: this.#directories,
        home: homedir(),
        serverPassword,
        platform: process.platform,
        systemRoot: process.env.SystemRoot,
      }),
      onOutput: (stream, line) => output.info(line, { stream }),
    });
  }

  async #awaitHealth(client: EngineClient, spawned: SpawnedEngine): Promise<EngineHealth> {
    const deadline = Date.now() + READINESS_TIMEOUT_MS;
    for (;;) {
      const health = await client.health(HEALTH_PROBE_TIMEOUT_MS);
      if (health?.healthy) return health;
      if (spawned.hasExited()) throw new Error('Engine exited while it was being started');
      if (Date.now() > deadline) throw new Error('Engine health did not answer in time');
      await pause(READINESS_INTERVAL_MS);
    }
  }

  /** Ends what a failed start has left. */
  async #abandon(): Promise<void> {
    const { logger } = this.#options;
    if (!this.#spawned) return;
    const said = this.#spawned.diagnostics().trim();
    if (said && !this.#disposed) logger.error(`Engine said before failing: ${said}`);
    await terminate(this.#spawned, SHUTDOWN_GRACE_MS, logger);
    this.#spawned = null;
    clearLockFile(this.#directories.lockFile);
  }

  #handleExit(generation: number, stream: EngineEventStream | null): void {
    stream?.stop();
    this.#client = null;
    this.#spawned = null;
    clearLockFile(this.#directories.lockFile);
    if (this.#disposed) return;
    this.#missedEvents = true;
    this.#options.logger.warn(`Engine generation ${generation} exited`);
    this.#gaps.tell({ reason: 'process', generation });
    this.#publish('idle', 'Engine exited');
  }

  /** Ends engines that a killed run of the application has left. */
  #evictOrphans(): void {
    const { lockFile, orphansFile } = this.#directories;
    const current = readLockFile(lockFile);
    const deps = { platform: process.platform, logger: this.#options.logger };
    const left = [...readOrphanFile(orphansFile), ...(current ? [current] : [])];
    writeOrphanFile(
      orphansFile,
      left.filter((lock) => killOrphanEngine(lock, deps) === 'unverifiable'),
    );
    clearLockFile(lockFile);
  }

  #rememberLock({ child }: SpawnedEngine, port: number): void {
    if (child.pid === undefined) return;
    const { binaryPath } = this.#options;
    writeLockFile(this.#directories.lockFile, {
      pid: child.pid,
      port,
      binaryPath,
      startedAt: new Date().toISOString(),
    });
  }

  #publish(status: EngineStatus, reason: string | null): void {
    this.#state = { ...this.#state, status, reason };
    this.#states.tell(this.#state);
  }
}
