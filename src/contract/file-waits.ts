/** Longest time for which one question may ask the server to hold its answer back. */
export const FILE_PREPARE_WAIT_MAX_MS = 60_000;
/** Longest time that a turn waits for the files of its message. */
export const MESSAGE_FILES_WAIT_MAX_MS = 15 * 60_000;
/** How long nothing but failed answers is borne during that wait. */
export const MESSAGE_FILES_FAILURES_TOLERATED_MS = 90_000;
