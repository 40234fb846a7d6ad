// What the application expects of an engine program when it starts it. It then asks for the version at GET /global/health,
// compares GET /config with the file that it wrote, and listens to GET /global/event.
export const ENGINE_VERSION = '1.18.4';
export const PASSWORD_VARIABLE = 'OPENCODE_SERVER_PASSWORD';
/** The path of the configuration file. */
export const CONFIG_VARIABLE = 'OPENCODE_CONFIG';
export const DATA_VARIABLE = 'XDG_DATA_HOME';
export const DATA_FOLDER = 'opencode';
export const BASIC_AUTH_USER = 'opencode';

export const announcement = (origin: string) => `opencode server listening on ${origin}`;
