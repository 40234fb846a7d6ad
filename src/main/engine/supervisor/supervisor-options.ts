import type { BoxReply } from '../../../shared/box-reply.ts';
import type { LogFields, Logger } from '../../log/logger.ts';
import type { LoopbackEndpoint } from '../../loopback/loopback-endpoint.ts';
import type { SkillSource } from '../../server/skills/skill-source.ts';
import type { Clock } from '../../time/clock.ts';
import type { EngineDirectories } from '../workspace/engine-directories.ts';
import type { EngineExecutable } from '../workspace/engine-executable.ts';
import type { RestartLimits } from './restart-policy.ts';

export interface SupervisorOptions {
  readonly directories: EngineDirectories;
  readonly binary: EngineExecutable;
  /** The person's home folder. */
  readonly home: string;
  readonly platform: NodeJS.Platform;
  readonly serverOrigin: string;
  /** Fails when the endpoint could not be started. */
  tokenEndpoint(): Promise<LoopbackEndpoint>;
  readCatalog(): Promise<BoxReply>;
  readConnectorLimits(): Promise<BoxReply>;
  readonly skillSource?: SkillSource;
  /** Whether the person has the skill switched on; without it, every skill is. */
  skillEnabled?(name: string): boolean;
  /** Whether the tools for open documents are offered; without it, they are. */
  hubEnabled?(): boolean | Promise<boolean>;
  /** Whether the model is taught to use them; without it, as `hubEnabled` says. */
  documentsEnabled?(): boolean | Promise<boolean>;
  officeAppsEnabled?(): OfficeApps | Promise<OfficeApps>;
  /** Where the package that plugins import lies ready. */
  readonly pluginBundlePath?: string | undefined;
  readonly appVersion?: string;
  /** Looks through all processes for engines that earlier runs have left. */
  readonly sweepOrphans?: boolean;
  reportError?(message: string, context: LogFields): void;
  /** Takes what the engine itself says, and a line for most of its events. */
  readonly engineOutput?: Logger;
  readonly logger: Logger;
  readonly clock?: Pick<Clock, 'now'>;
  readonly timings?: Partial<EngineTimings>;
  readonly restartLimits?: RestartLimits;
  readonly idleWaitCapMs?: number;
  readonly pinnedVersion?: string;
}

export interface OfficeApps {
  readonly spreadsheets: boolean;
  readonly presentations: boolean;
}

export interface EngineTimings {
  readonly portTimeoutMs: number;
  /** How long a started engine may take to become healthy. */
  readonly readinessTimeoutMs: number;
  readonly readinessIntervalMs: number;
  readonly healthProbeTimeoutMs: number;
  /** Of each question about configuration or skills: the engine may load a folder first. */
  readonly configCheckTimeoutMs: number;
  readonly heartbeatIntervalMs: number;
  /** As many unanswered probes in a row end the engine. */
  readonly heartbeatFailureThreshold: number;
  /** How long the engine may take to confirm that it stops. */
  readonly disposeTimeoutMs: number;
  /** How long its process may take to end, once after each signal. */
  readonly shutdownGraceMs: number;
}

export const DEFAULT_ENGINE_TIMINGS: EngineTimings = {
  portTimeoutMs: 20_000,
  readinessTimeoutMs: 10_000,
  readinessIntervalMs: 200,
  healthProbeTimeoutMs: 2500,
  configCheckTimeoutMs: 60_000,
  heartbeatIntervalMs: 10_000,
  heartbeatFailureThreshold: 3,
  disposeTimeoutMs: 2000,
  shutdownGraceMs: 4000,
};
