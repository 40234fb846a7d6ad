import type { Dispose } from '../../../platform/listeners.ts';
import type { Logger } from '../../log/logger.ts';
import { ENGINE_INSTANCE_DISPOSE_PATH, type EngineClient } from '../connection/engine-client.ts';
import type { EngineEventStream } from '../connection/engine-event-stream.ts';
import type { SpawnedEngine } from '../process/spawn-engine.ts';
import { terminate } from '../process/terminate.ts';
import type { EngineTimings } from './supervisor-options.ts';

/** An engine that has been proved and whose events flow. */
export interface ReadyEngine {
  readonly generation: number;
  readonly spawned: SpawnedEngine;
  readonly client: EngineClient;
  readonly stream: EngineEventStream;
  /** What it reported before anybody used it. */
  readonly config: unknown;
}

interface RunningEngineDeps {
  readonly timings: EngineTimings;
  readonly platform: NodeJS.Platform;
  readonly logger: Logger;
  /** No turn runs any more, whether it ended or is about to. */
  onReleased(): void;
  /** It died, though nobody had stopped it: another has to be started. */
  onCrash(generation: number): void;
  /** Everything has been done to end its process. */
  onEnded(engine: SpawnedEngine): void;
}

/** The engine that can be used, if there is one: watched from the moment in which it is ready until its process is gone. */
interface RunningEngine {
  client(): EngineClient | null;
  configAtStart(): unknown;
  take(engine: ReadyEngine): void;
  /** Done when its process has ended, also when somebody else has begun to stop it. */
  stop(): Promise<void>;
}

export function createRunningEngine(deps: RunningEngineDeps): RunningEngine {
  const { timings, platform, logger } = deps;
  let running: (ReadyEngine & { readonly stopHeartbeat: Dispose }) | null = null;
  let stopping: Promise<void> = Promise.resolve();

  /** Forgets it first, so that the end of its process isn't taken for a crash. */
  const release = () => {
    const engine = running;
    running = null;
    engine?.stopHeartbeat();
    engine?.stream.stop();
    deps.onReleased();
    return engine;
  };

  const end = async ({ client, spawned }: ReadyEngine) => {
    const { disposeTimeoutMs: timeoutMs, shutdownGraceMs } = timings;
    await client
      .request({ method: 'POST', path: ENGINE_INSTANCE_DISPOSE_PATH, body: {}, timeoutMs })
      .catch(() => logger.warn('Engine did not acknowledge dispose; falling back to signals'));
    await terminate(spawned, shutdownGraceMs, logger, platform);
    deps.onEnded(spawned);
  };

  return {
    client: () => running?.client ?? null,
    configAtStart: () => running?.config,
    take(engine) {
      const { generation, spawned } = engine;
      const stopHeartbeat = watchHeartbeat(engine, timings, logger);
      running = { ...engine, stopHeartbeat };
      void spawned.exited.then(() => {
        if (running?.spawned !== spawned) return;
        logger.warn(`Engine generation ${generation} exited`);
        release();
        deps.onEnded(spawned);
        deps.onCrash(generation);
      });
    },
    stop() {
      const engine = release();
      if (engine) stopping = end(engine);
      return stopping;
    },
  };
}

/** Asks the engine over and over whether it still answers, and kills it once it has stopped doing so. */
function watchHeartbeat({ generation, spawned, client }: ReadyEngine, timings: EngineTimings, logger: Logger): Dispose {
  const { heartbeatIntervalMs, heartbeatFailureThreshold, healthProbeTimeoutMs } = timings;
  let missed = 0;
  let stopped = false;
  const beat = async () => {
    const answer = await client.health(healthProbeTimeoutMs);
    if (stopped) return;
    missed = answer ? 0 : missed + 1;
    if (missed < heartbeatFailureThreshold) return;
    stop();
    logger.error(`Engine missed ${missed} health probes in a row; killing generation ${generation}`);
    spawned.child.kill('SIGKILL');
  };
  const timer = setInterval(() => void beat(), heartbeatIntervalMs);
  timer.unref();
  const stop = () => {
    stopped = true;
    clearInterval(timer);
  };
  return stop;
}
