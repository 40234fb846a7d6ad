export const ENGINE_EVENT_PATH = '/global/event';
export const ENGINE_HEALTH_PATH = '/global/health';
/** What the engine would do in a folder. */
export const ENGINE_CONFIG_PATH = '/config';
export const ENGINE_SKILL_PATH = '/skill';
export const ENGINE_INSTANCE_DISPOSE_PATH = '/instance/dispose';
/** Followed by the name of a server of tools. */
export const ENGINE_MCP_PATH = '/mcp';
