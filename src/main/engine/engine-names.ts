// Every name that holds the engine's own; another engine program may need this file changed and nothing else.

/** Followed by a character that is no digit, so that a piece of output that ends inside the number doesn't count. */
export const PORT_LINE = /opencode server listening on http:\/\/[^:/]+:(\d+)(?=\D)/;

export const ENGINE_BASIC_AUTH_USER = 'opencode';

/** Its program's file name, without what Windows appends. */
export const ENGINE_PROGRAM = 'opencode';
/** What plugins import to describe their tools. */
export const ENGINE_PLUGIN_PACKAGE = '@opencode-ai/plugin';
/** Where a packaged build brings it along, among the resources. */
export const ENGINE_PLUGIN_BUNDLE = 'opencode-config';

/** Below the engine's configuration home. */
export const ENGINE_CONFIG_FOLDER = 'opencode';
export const ENGINE_CONFIG_FILE = 'orvanta-opencode.json';
/** Tells editors the form of that file; the engine reads past it. */
export const ENGINE_CONFIG_SCHEMA_URL = 'urn:orvanta:engine-config';
/** The skill by which it would change its own configuration. */
export const ENGINE_CONFIG_SKILL = 'customize-opencode';

export const ENGINE_VARIABLES = {
  config: 'OPENCODE_CONFIG',
  password: 'OPENCODE_SERVER_PASSWORD',
  /** Its own home: `HOME` stays the person's. */
  home: 'OPENCODE_TEST_HOME',
  managedConfig: 'OPENCODE_TEST_MANAGED_CONFIG_DIR',
  disableExternalSkills: 'OPENCODE_DISABLE_EXTERNAL_SKILLS',
  disableForeignInstructions: 'OPENCODE_DISABLE_CLAUDE_CODE',
  disableProjectConfig: 'OPENCODE_DISABLE_PROJECT_CONFIG',
  disableModelsFetch: 'OPENCODE_DISABLE_MODELS_FETCH',
  disableLanguageServerDownload: 'OPENCODE_DISABLE_LSP_DOWNLOAD',
} as const;
