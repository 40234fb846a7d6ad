/*
 * Prepares what an engine needs before it starts and remembers what it was given. A write first
 * gathers the models, the call ceiling, the loopback endpoint and the document tools, then renders
 * one configuration from them and puts the files on disk. The result stays in a variable shared by
 * the closures, and writtenModels reads its answers about models from there instead of from the
 * server. Cancelling has an effect only while the inputs are gathered.
 */
import { rm } from 'node:fs/promises';
import { dirname } from 'node:path';
import type { BoxReply } from '../../../shared/box-reply.ts';
import { messageOf } from '../../../shared/message-of.ts';
import { refusal } from '../../../shared/result.ts';
import type { LoopbackEndpoint } from '../../loopback/loopback-endpoint.ts';
import { answerSoon } from '../../server/server-away.ts';
import { unlessAborted } from '../../time/clock.ts';
import {
  type EngineConfig,
  FALLBACK_GATEWAY_TIMEOUT_MS,
  readCallChainTimeout,
  renderEngineConfig,
} from '../configuration/engine-config.ts';
import { ENGINE_PROVIDER_ID, type EngineModel, sameModelInputs } from '../configuration/engine-models.ts';
import { keepModels, readKeptModels, readStartModels } from '../configuration/start-models.ts';
import type { SkillsOnDisk } from '../skills/provisioned-skills.ts';
import { systemInstructionFiles, writeSystemSkills } from '../skills/system-skills.ts';
import { renderToolsPlugin } from '../tools-plugin.ts';
import { provisionEnginePlugin } from '../workspace/plugin-bundle.ts';
import { prepareEngineWorkspace } from '../workspace/prepare-engine-workspace.ts';
import { renderTokenPlugin } from '../workspace/token-plugin.ts';
import { type DocumentTools, readDocumentTools } from './document-tools.ts';
import { ownRuleFiles } from './engine-rule-files.ts';
import type { TimePhase } from './phase-timing.ts';
import { CatalogUnavailable, TokenEndpointUnavailable } from './start-failures.ts';
import type { SupervisorOptions } from './supervisor-options.ts';

const DEVELOPMENT_VERSION = '0.0.0-dev';

/** What the engine of the latest attempt was given. */
export interface WrittenWorkspace {
  readonly config: EngineConfig;
  readonly documentTools: DocumentTools;
  /** Hidden wherever a part of a configuration is shown: a foreign one could have copied them. */
  readonly secrets: readonly string[];
}

export interface EngineWorkspace {
  written(): WrittenWorkspace | null;
  /** Makes the engine's world anew. Once it writes, it also finishes when the start is cancelled. */
  write(signal: AbortSignal): Promise<WrittenWorkspace>;
}

export function createEngineWorkspace(
  options: SupervisorOptions,
  provisionSkills: SkillsOnDisk['provision'],
  timePhase: TimePhase,
): EngineWorkspace {
  const { directories, logger } = options;
  // Null until a write has its inputs. It also decides how long to wait: only while it is null,
  // and kept models exist, do the two server reads go through answerSoon.
  let written: WrittenWorkspace | null = null;

  // Writes nothing itself, so a start that fails or is cancelled here leaves the files and the
  // remembered workspace of the previous attempt as they were.
  const readInputs = async () => {
    const kept = await readKeptModels(directories.modelsFile);
    // Whoever opens the program while the server is away waits for the chats of this device.
    const inTime = (reply: Promise<BoxReply>) => (kept && !written ? answerSoon(reply) : reply);
    // Both questions go out together. A rejected catalog read becomes a refusal, so it ends as
    // CatalogUnavailable just like a catalog that was refused in the regular way.
    const [catalog, callChainTimeoutMs] = await Promise.all([
      readStartModels(() => inTime(options.readCatalog()), kept).catch((error) => refusal(messageOf(error))),
      readCallChainTimeout(() => inTime(options.readConnectorLimits())),
    ]);
    if (!catalog.ok) throw new CatalogUnavailable(catalog.reason);
    const { models, areKept } = catalog.value;
    if (areKept) logger.warn('engine: the server is away; starting with the models of the last start');
    // Asked for only once there are models. The failure gets its own class so that a caller can
    // tell it from a missing catalog.
    const endpoint = await options.tokenEndpoint().catch((error: unknown) => {
      throw new TokenEndpointUnavailable(messageOf(error));
    });
    // Only the log entry is made here; the null itself travels on to renderEngineConfig.
    if (callChainTimeoutMs === null) {
      logger.warn('box did not name its connector call ceiling; using the fallback', {
        fallbackMs: FALLBACK_GATEWAY_TIMEOUT_MS,
      });
    }
    return { models, areKept, endpoint, callChainTimeoutMs, documentTools: await readDocumentTools(options) };
  };

  return {
    written: () => written,
    async write(signal) {
      // With areKept taken out, rest holds just the models and callChainTimeoutMs, which are
      // spread into the configuration below. The signal isn't looked at again after this line, so
      // the files are never left half written by a cancelled start.
      const { endpoint, documentTools, areKept, ...rest } = await unlessAborted(signal, readInputs());
      const config = renderEngineConfig({
        ...rest,
        serverOrigin: options.serverOrigin,
        pluginPath: directories.pluginFile,
        browserPluginPath: directories.browserPluginFile,
        skillsPath: directories.skills,
        systemSkillsPath: directories.systemSkills,
        gateway: { url: endpoint.mcpUrl, secret: endpoint.mcpSecret },
        hub: documentTools.hub ? { url: endpoint.hubUrl, secret: endpoint.hubSecret } : null,
        instructions: systemInstructionFiles(directories.systemSkills, documentTools),
      });
      // Set before the first file is touched, so written() already tells of this attempt if a
      // later step throws.
      written = { config, documentTools, secrets: secretsOf(endpoint) };

      // Whatever it finds there beside its own file would pass for the engine's own ways.
      for (const folder of [directories.cwd, dirname(directories.browserPluginFile)]) {
        // An entry may be a whole folder such as .opencode, hence recursive; force lets one pass
        // that has vanished meanwhile. It must come before the engine's own files are written, or
        // it could remove them too.
        for (const rules of await ownRuleFiles(folder)) await rm(rules, { recursive: true, force: true });
      }
      await prepareEngineWorkspace(directories, {
        configJson: JSON.stringify(config, null, 2),
        pluginSource: renderTokenPlugin(endpoint),
        browserPluginSource: renderToolsPlugin(endpoint),
      });
      await timePhase('plugin-copy', () => provisionEnginePlugin(directories.config, options.pluginBundlePath, logger));
      await writeSystemSkills(directories.systemSkills, options.appVersion ?? DEVELOPMENT_VERSION, documentTools);
      // Kept models came from that very file, so writing them back would gain nothing. A failure
      // to keep fresh ones costs a warning, not the start.
      if (!areKept) {
        // Only a later start without the server would miss them.
        await keepModels(directories.modelsFile, rest.models).catch((error: unknown) => {
          logger.warn(`engine: the models are not kept for a start without the server: ${messageOf(error)}`);
        });
      }
      // Runs last, when the configuration is already on disk. Starting on kept models counts as
      // the server being away, and the skills are told so.
      await timePhase('skills', () => provisionSkills({ isServerAway: areKept }));
      return written;
    },
  };
}

const secretsOf = ({ secret, mcpSecret, hubSecret, browserSecret }: LoopbackEndpoint) => [
  secret,
  mcpSecret,
  hubSecret,
  browserSecret,
];

/** What the engine knows of the models, answered without asking anybody. */
export interface WrittenModels {
  /**
   * False while no engine runs, even if the inputs on disk are equal.
   */
  runsWith(modelID: string, wanted: EngineModel): boolean;
  /** Yes as long as the engine has never been started: its first start reads the catalog. */
  knows(modelID: string): boolean;
  seesImages(modelID: string): boolean;
  entries(): readonly { readonly id: string; readonly name: string }[];
}

export function writtenModels(workspace: Pick<EngineWorkspace, 'written'>, isRunning: () => boolean): WrittenModels {
  // Looked up at each call, so the answers follow a new write without this object being made
  // again.
  const table = () => workspace.written()?.config.provider[ENGINE_PROVIDER_ID].models ?? null;
  const entry = (modelID: string) => {
    const models = table();
    // A plain index would also find inherited names: "toString" would give a function instead of
    // undefined.
    return models && Object.hasOwn(models, modelID) ? models[modelID] : undefined;
  };
  return {
    runsWith(modelID, wanted) {
      const written = entry(modelID);
      return isRunning() && written !== undefined && sameModelInputs(written, wanted);
    },
    knows: (modelID) => table() === null || entry(modelID) !== undefined,
    // A model that isn't in the table counts as one that sees no images.
    seesImages: (modelID) => entry(modelID)?.modalities.input.includes('image') ?? false,
    entries: () => Object.entries(table() ?? {}).map(([id, { name }]) => ({ id, name })),
  };
}
