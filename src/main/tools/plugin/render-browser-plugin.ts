/*
 * Renders the plugin as module text: an import of the engine's tool, a constant with the settings,
 * then the plugin's own source. The addresses come from the caller, while the limits and tool
 * names come from the shared contract, so the rendered text needs no import of the contract for
 * them.
 */
import { READ_ONLY_SEARCH_ARGUMENT } from '../../../contract/connectors.ts';
import { REPORT_SIGNAL_KINDS } from '../../../contract/failures.ts';
import { CELL_TIMEOUT_MAX_MS, CELL_TITLE_MAX_CHARS } from '../../../contract/kernel.ts';
import { REPORT_SIGNAL_TOOL } from '../../../contract/tool-names.ts';
import { ENGINE_PLUGIN_PACKAGE } from '../../engine/engine-names.ts';
import plugin from './engine-plugin.ts?module';
import type { PluginSettings } from './plugin-settings.ts';

const BROWSER_ACTIONS_ENABLED = true;

/** Where the plugin finds the application. What has no address is left out. */
export interface PluginRoutes {
  /** The browser's route. */
  readonly url: string;
  readonly secret: string;
  readonly artifactUrl: string;
  readonly libraryUrl?: string;
  readonly kernelUrl?: string;
  readonly tasksUrl?: string;
  readonly contextUrl?: string;
  readonly skillsUrl?: string;
}

/** The text of the plugin through which the engine reaches the application's tools. */
export function renderBrowserPlugin(routes: PluginRoutes, actions = BROWSER_ACTIONS_ENABLED): string {
  // JSON.stringify drops keys whose value is undefined, so an absent address becomes null and its
  // key still appears in the text.
  const settings: PluginSettings = {
    secret: routes.secret,
    browserUrl: routes.url,
    artifactUrl: routes.artifactUrl,
    libraryUrl: routes.libraryUrl ?? null,
    kernelUrl: routes.kernelUrl ?? null,
    tasksUrl: routes.tasksUrl ?? null,
    contextUrl: routes.contextUrl ?? null,
    skillsUrl: routes.skillsUrl ?? null,
    actions,
    contract: {
      signalTool: REPORT_SIGNAL_TOOL,
      signalKinds: REPORT_SIGNAL_KINDS,
      readOnlyArgument: READ_ONLY_SEARCH_ARGUMENT,
      cellTitleMaxChars: CELL_TITLE_MAX_CHARS,
      cellMaxSeconds: CELL_TIMEOUT_MAX_MS / 1000,
    },
  };
  // JSON text is also a valid JavaScript literal, so quotes and backslashes in a value can't break
  // the module.
  return `import { tool } from ${JSON.stringify(ENGINE_PLUGIN_PACKAGE)};
const ORVANTA_SETTINGS = ${JSON.stringify(settings, null, 2)};
${plugin}`;
}
