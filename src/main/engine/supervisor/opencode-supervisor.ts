import { randomBytes } from 'node:crypto';
import { GATEWAY_SERVER_ID } from '../../../contract/tool-names.ts';
import type { Dispose } from '../../../platform/listeners.ts';
import type { EngineEvent } from '../../../shared/engine-event.ts';
import { messageOf } from '../../../shared/message-of.ts';
import type { Logger } from '../../log/logger.ts';
import { realClock } from '../../time/clock.ts';
import type { ConfigMismatch } from '../configuration/config-mismatch.ts';
import type { EngineModel } from '../configuration/engine-models.ts';
import { ENGINE_MCP_PATH, type EngineClient } from '../connection/engine-client.ts';
import { EngineEventJournal } from '../events/engine-event-journal.ts';
import { createEngineEvents, type EngineGap } from '../events/engine-events.ts';
import { createLeftOverEngines } from '../process/left-over-engines.ts';
import { createSkillsOnDisk } from '../skills/provisioned-skills.ts';
import type { ProvisionedSkill } from '../skills/skill-folders.ts';
import { checkRipgrep } from '../workspace/engine-executable.ts';
import { createBusySessions } from './busy-sessions.ts';
import { readOfficeApps } from './document-tools.ts';
import { createEngineChanges, type ModelVerdict, type SyncVerdict } from './engine-changes.ts';
import { createEngineStarter, type EngineState } from './engine-starter.ts';
import { createEngineWorkspace, writtenModels } from './engine-workspace.ts';
import { checkFolder, engineMissing, folderQuestions } from './folder-check.ts';
import { phaseTiming } from './phase-timing.ts';
import { createRunningEngine } from './running-engine.ts';
import { createStartAttempt } from './start-attempt.ts';
import { DEFAULT_ENGINE_TIMINGS, type OfficeApps, type SupervisorOptions } from './supervisor-options.ts';

export type { EngineGap, EngineState, SupervisorOptions };

const PASSWORD_BYTES = 32;

/** The engine was asked something while it isn't ready. */
export class EngineNotReady extends Error {
  constructor() {
    super('Engine is not ready; call ensureRunning() first');
    this.name = 'EngineNotReady';
  }
}

/**
 * Owns one account's engine: starts it on demand, proves and watches it, replaces it when it dies, and ends it with the
 * account. Listeners of one kind are called in the order in which they came.
 */
export interface OpencodeSupervisor {
  currentState(): EngineState;
  onStateChange(listener: (state: EngineState) => void): Dispose;
  onEvent(listener: (event: EngineEvent) => void): Dispose;
  onGap(listener: (gap: EngineGap) => void): Dispose;
  /** Events flow again after a gap: whoever follows a turn reads it again. */
  onResumed(listener: () => void): Dispose;

  /** Starts the engine unless it runs; fails when it could not be started. */
  ensureRunning(): Promise<void>;
  restart(): Promise<void>;
  /** Done when the engine's process has ended. */
  dispose(): Promise<void>;
  /** Fails with `EngineNotReady`. */
  client(): EngineClient;
  /** Made for the latest start; reports are searched for it before they leave the machine. */
  currentEnginePassword(): string | null;
  /** Done once no turn is running, or when that takes too long. */
  untilIdle(): Promise<void>;
  /** Whether a turn is running in another conversation than this. */
  isBusyBeside(sessionID: string): boolean;

  /** The server's skills that the person can pick. */
  provisionedSkills(): readonly ProvisionedSkill[];
  /** Applies what the person has switched on and off. */
  reprovisionSkills(): Promise<void>;
  /** Before a turn: the engine restarts if its skills or document tools have changed, and if it may. */
  syncSkillsIfChanged(mayRestart: boolean): Promise<SyncVerdict>;
  /** The same for what the turn's model accepts. */
  syncModelsIfChanged(modelID: string, mayRestart: boolean): Promise<ModelVerdict>;
  documentToolsStale(): Promise<boolean>;
  officeApps(): Promise<OfficeApps>;

  // What the engine was told of the models, answered without a request.
  runsWith(modelID: string, wanted: EngineModel): boolean;
  knowsModel(modelID: string): boolean;
  seesImages(modelID: string): boolean;
  catalogEntries(): readonly { readonly id: string; readonly name: string }[];

  /** How the engine would work otherwise in this folder than it was told; fails when it doesn't answer. */
  folderConfigMismatches(directory: string): Promise<readonly ConfigMismatch[]>;
  /** Makes the engine look whether the connectors can be reached. Gives the answer's status; never fails. */
  resyncGateway(): Promise<number | null>;
}

export function createOpencodeSupervisor(options: SupervisorOptions): OpencodeSupervisor {
  const { directories, platform, engineOutput, logger } = options;
  const timings = { ...DEFAULT_ENGINE_TIMINGS, ...options.timings };
  const timePhase = phaseTiming(logger);
  const ask = folderQuestions(timings.configCheckTimeoutMs);
  // A listener's fault must cost neither the event stream nor a healthy engine.
  const onListenerFault = (error: unknown) =>
    logger.error(`An engine listener failed: ${error instanceof Error ? error.stack : error}`);
  const disposing = new AbortController();
  const disposal = disposing.signal;

  const leftOvers = createLeftOverEngines(options);
  const skills = createSkillsOnDisk({
    skillsRoot: directories.skills,
    skillSource: options.skillSource,
    isEnabled: (name) => options.skillEnabled?.(name) ?? true,
    clock: options.clock ?? realClock,
    logger,
  });
  const workspace = createEngineWorkspace(options, skills.provision, timePhase);

  const busy = createBusySessions(logger, options.idleWaitCapMs);
  const journal = engineOutput && new EngineEventJournal(engineOutput);
  const events = createEngineEvents(onListenerFault);
  events.onEvent((event) => {
    busy.track(event);
    journal?.record(event);
  });

  const engine = createRunningEngine({
    timings,
    platform,
    logger,
    onReleased: busy.clear,
    onEnded: leftOvers.forget,
    onCrash(generation) {
      if (disposal.aborted) return;
      events.tellGap({ reason: 'process', generation });
      void starter.startAfterCrash();
    },
  });
  const isRunning = () => engine.client() !== null;
  events.onResumed(() => {
    const client = engine.client();
    if (client) void busy.recheck(client);
  });

  let password: string | null = null;
  const attempt = createStartAttempt({
    options,
    timings,
    leftOvers,
    workspace,
    skills,
    events,
    ask,
    timePhase,
    drawPassword() {
      password = randomBytes(PASSWORD_BYTES).toString('hex');
      return password;
    },
  });
  const starter = createEngineStarter({
    async attempt(generation, cancelled, tellReady) {
      if (generation === 1) checkRipgrep(options);
      await attempt(generation, cancelled, (ready, version) => {
        engine.take(ready);
        tellReady();
        logger.info(`Engine is ready (generation ${generation}, version ${version})`);
        events.tellFlowing();
      });
    },
    stopRunning: engine.stop,
    disposal,
    unverifiedOrphans: leftOvers.unverified,
    onListenerFault,
    restartLimits: options.restartLimits,
    timePhase,
    logger,
  });

  const models = writtenModels(workspace, isRunning);
  const changes = createEngineChanges({
    options,
    disposal,
    starter,
    workspace,
    models,
    skills,
    isRunning,
    untilIdle: busy.untilIdle,
  });
  let disposed: Promise<void> | null = null;

  return {
    currentState: starter.state,
    onStateChange: starter.onStateChange,
    onEvent: events.onEvent,
    onGap: events.onGap,
    onResumed: events.onResumed,

    async ensureRunning() {
      disposal.throwIfAborted();
      const { status, reason } = starter.state();
      if (status === 'fatal') throw new Error(`Engine is not usable: ${reason}`);
      if (!isRunning()) await starter.start();
    },
    async restart() {
      disposal.throwIfAborted();
      await starter.restart();
    },
    dispose() {
      disposing.abort(new Error('Engine supervisor is disposed'));
      disposed ??= starter.end();
      return disposed;
    },
    client() {
      const client = engine.client();
      if (!client) throw new EngineNotReady();
      return client;
    },
    currentEnginePassword: () => password,
    untilIdle: busy.untilIdle,
    isBusyBeside: busy.isBusyBeside,

    provisionedSkills: skills.provisioned,
    reprovisionSkills: changes.reprovisionSkills,
    syncSkillsIfChanged: changes.syncSkills,
    syncModelsIfChanged: changes.syncModel,
    documentToolsStale: changes.documentToolsStale,
    officeApps: () => readOfficeApps(options),

    runsWith: models.runsWith,
    knowsModel: models.knows,
    seesImages: models.seesImages,
    catalogEntries: models.entries,

    async folderConfigMismatches(directory) {
      const client = engine.client();
      const written = workspace.written();
      if (!client || !written) return [engineMissing(starter.state().status)];
      const configAtStart = engine.configAtStart();
      return checkFolder({ client, written, configAtStart, directories, ask }, directory);
    },
    async resyncGateway() {
      const client = engine.client();
      return client && resyncGateway(client, logger);
    },
  };
}

/** By itself the engine asks for the connectors only when it starts, and keeps what it got. */
async function resyncGateway(client: EngineClient, logger: Logger): Promise<number | null> {
  try {
    const { status } = await client.request({
      method: 'POST',
      path: `${ENGINE_MCP_PATH}/${GATEWAY_SERVER_ID}/connect`,
    });
    logger.info('engine was asked to resync the connector gateway', { status });
    return status;
  } catch (error) {
    logger.warn('engine did not accept the gateway resync', { error: messageOf(error) });
    return null;
  }
}
