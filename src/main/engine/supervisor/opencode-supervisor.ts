import { randomBytes } from 'node:crypto';
import type { Dispose } from '../../../platform/listeners.ts';
import type { EngineEvent } from '../../../shared/engine-event.ts';
import { messageOf } from '../../../shared/message-of.ts';
import type { ConfigMismatch } from '../configuration/config-mismatch.ts';
import type { EngineModel } from '../configuration/engine-models.ts';
import type { EngineClient } from '../connection/engine-client.ts';
import { EngineEventJournal } from '../connection/engine-event-journal.ts';
import type { ProvisionedSkill } from '../skills/provisioned-skills.ts';
import { createBusySessions } from './busy-sessions.ts';
import { readDocumentTools, readOfficeApps, sameDocumentTools } from './document-tools.ts';
import { createEngineEvents, type EngineGap } from './engine-events.ts';
import { createEngineWorkspace } from './engine-workspace.ts';
import { checkFolder, engineMissing } from './folder-check.ts';
import { folderQuestions } from './folder-question.ts';
import { resyncGateway } from './gateway-resync.ts';
import { createLeftOverEngines } from './left-over-engines.ts';
import { type ModelVerdict, syncModel } from './model-sync.ts';
import { phaseTiming } from './phase-timing.ts';
import { createPublishedState, type EngineState } from './published-state.ts';
import { reprovisioning } from './reprovisioning.ts';
import { checkRipgrep } from './ripgrep-check.ts';
import { createRunningEngine } from './running-engine.ts';
import { mayBeBusy } from './session-status.ts';
import { createSkillProvisioning } from './skill-provisioning.ts';
import { type SyncVerdict, syncSkills } from './skill-sync.ts';
import { createStartAttempt } from './start-attempt.ts';
import { StartCancelled } from './start-failures.ts';
import { createStartRoad } from './start-road.ts';
import { DEFAULT_ENGINE_TIMINGS, type OfficeApps, type SupervisorOptions } from './supervisor-options.ts';
import { writtenModels } from './written-models.ts';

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
  const isEnabled = (name: string) => options.skillEnabled?.(name) ?? true;
  // A listener's fault must cost neither the event stream nor a healthy engine.
  const onListenerFault = (error: unknown) =>
    logger.error(`An engine listener failed: ${error instanceof Error ? error.stack : error}`);
  const disposing = new AbortController();
  const disposal = disposing.signal;

  const leftOvers = createLeftOverEngines(options);
  const state = createPublishedState(leftOvers.unverified, onListenerFault);
  const skills = createSkillProvisioning({ ...options, isEnabled });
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
      road.start('crashed').catch((error: unknown) => {
        // A start that was given up makes room for another, or for the account's end.
        if (!(error instanceof StartCancelled || disposal.aborted)) {
          logger.error(`Engine did not come back: ${messageOf(error)}`);
        }
      });
    },
  });
  const isRunning = () => engine.client() !== null;
  events.onResumed(() => {
    const client = engine.client();
    if (client) void busy.recheck((sessionID, directory) => mayBeBusy(client, sessionID, directory));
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
  const road = createStartRoad({
    async attempt(cancelled) {
      const generation = state.publishAttempt();
      if (generation === 1) checkRipgrep(options);
      await attempt(generation, cancelled, (ready, version) => {
        engine.take(ready);
        state.publish('ready');
        logger.info(`Engine is ready (generation ${generation}, version ${version})`);
        events.tellFlowing();
      });
    },
    stopRunning: () => timePhase('stop', engine.stop),
    disposal,
    state,
    restartLimits: options.restartLimits,
    logger,
  });

  const { provision: provisionSkills } = skills;
  const reprovision = reprovisioning({ disposal, road, isRunning, untilIdle: busy.untilIdle, provisionSkills });
  const models = writtenModels(workspace, isRunning);
  const documentToolsStale = async () => {
    const written = workspace.written();
    return (
      isRunning() && written !== null && !sameDocumentTools(await readDocumentTools(options), written.documentTools)
    );
  };

  const dispose = async () => {
    disposing.abort(new Error('Engine supervisor is disposed'));
    await road.cancel();
    await engine.stop();
    state.publish('idle');
  };
  let disposed: Promise<void> | null = null;

  return {
    currentState: state.current,
    onStateChange: state.onChange,
    onEvent: events.onEvent,
    onGap: events.onGap,
    onResumed: events.onResumed,

    async ensureRunning() {
      disposal.throwIfAborted();
      const { status, reason } = state.current();
      if (status === 'fatal') throw new Error(`Engine is not usable: ${reason}`);
      if (!isRunning()) await road.start('asked');
    },
    async restart() {
      disposal.throwIfAborted();
      await road.restart();
    },
    dispose() {
      disposed ??= dispose();
      return disposed;
    },
    client() {
      const client = engine.client();
      if (!client) throw new EngineNotReady();
      return client;
    },
    currentEnginePassword: () => password,
    untilIdle: busy.untilIdle,

    provisionedSkills: skills.provisioned,
    reprovisionSkills: () => reprovision(() => true),
    syncSkillsIfChanged: (mayRestart) =>
      syncSkills({ options, disposal, isEnabled, skills, documentToolsStale, reprovision }, mayRestart),
    syncModelsIfChanged: (modelID, mayRestart) =>
      syncModel({ options, disposal, models, isRunning, reprovision }, modelID, mayRestart),
    documentToolsStale,
    officeApps: () => readOfficeApps(options),

    runsWith: models.runsWith,
    knowsModel: models.knows,
    seesImages: models.seesImages,
    catalogEntries: models.entries,

    async folderConfigMismatches(directory) {
      const client = engine.client();
      const written = workspace.written();
      if (!client || !written) return [engineMissing(state.current().status)];
      return checkFolder({ client, written, directories, ask }, directory);
    },
    async resyncGateway() {
      const client = engine.client();
      return client && resyncGateway(client, logger);
    },
  };
}
