import { READ_ONLY_SEARCH_ARGUMENT } from '../../contract/connectors.ts';
import { REPORT_SIGNAL_KINDS } from '../../contract/failures.ts';
import { CELL_TIMEOUT_MAX_MS, CELL_TITLE_MAX_CHARS } from '../../contract/kernel.ts';
import { REPORT_SIGNAL_TOOL } from '../../contract/tool-names.ts';
import plugin from '../../engine-plugin/engine-plugin.ts?module';
import type { PluginSettings } from '../../engine-plugin/plugin-settings.ts';
import { type LoopbackEndpoint, TOKEN_SECRET_HEADER } from '../loopback/loopback-endpoint.ts';
import { DAY_MS, MAX_ACTIVE_TASKS, RECURRING_LIFETIME_MS } from '../tools/task-limits.ts';
import { ENGINE_PLUGIN_PACKAGE } from './engine-names.ts';

const BROWSER_ACTIONS_ENABLED = true;

type RouteAddress = 'libraryUrl' | 'kernelUrl' | 'tasksUrl' | 'contextUrl' | 'skillsUrl';

/** Where the plugin finds the application. What has no address is left out. */
export type PluginRoutes = Pick<LoopbackEndpoint, 'browserUrl' | 'browserSecret' | 'artifactUrl'> &
  Partial<Pick<LoopbackEndpoint, RouteAddress>>;

/** The text of the plugin through which the engine reaches the application's tools. */
export function renderToolsPlugin(routes: PluginRoutes, actions = BROWSER_ACTIONS_ENABLED): string {
  const settings: PluginSettings = {
    secretHeader: TOKEN_SECRET_HEADER,
    secret: routes.browserSecret,
    browserUrl: routes.browserUrl,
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
    tasks: { maxActive: MAX_ACTIVE_TASKS, lifetimeDays: RECURRING_LIFETIME_MS / DAY_MS },
  };
  return `import { tool } from ${JSON.stringify(ENGINE_PLUGIN_PACKAGE)};
const ORVANTA_SETTINGS = ${JSON.stringify(settings, null, 2)};
${plugin}`;
}
