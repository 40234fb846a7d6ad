export const MINUTE_MS = 60_000;
export const DAY_MS = 24 * 60 * MINUTE_MS;

/** Over all chats of an account. */
export const MAX_ACTIVE_TASKS = 10;
export const MAX_TITLE_CHARS = 80;
export const MAX_PROMPT_CHARS = 4000;

/** How long a recurring task lives after its making or its last extension. */
export const RECURRING_LIFETIME_MS = 7 * DAY_MS;
/** How long before its end the person is asked whether the task goes on. */
export const EXTEND_WINDOW_MS = DAY_MS;
