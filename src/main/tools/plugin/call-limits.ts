// What the plugin keeps to or tells the model, and the routes of its tools check.

/** Questions about sites within one call of a browser tool. */
export const MAX_SITE_CONSENTS = 8;
/** Asked of the browser's route in place of a tool: whether the chat has read a web page. */
export const PAGE_READ_QUERY = 'page_read';
export const SCREENSHOT_MAX_WIDTH = 800;
export const MAX_FLOW_STEPS = 60;
export const MAX_FILL_VALUES = 60;
export const MAX_FILL_SECONDS = 300;
export const MAX_TABLE_ROWS = 40;
export const MAX_WATCH_SECONDS = 110;

export const MAX_ARTIFACT_BODY_BYTES = 2 * 1024 * 1024;
export const INLINE_DATASET_MAX_ROWS = 5000;
export const INLINE_DATASET_MAX_TABLES = 10;

export const MAX_ACTIVE_TASKS = 10;
export const RECURRING_LIFETIME_DAYS = 7;
