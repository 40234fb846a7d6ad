// They stand apart from the schemas, which the interface page needn't load.

/** The largest file that can be attached or kept. */
export const FILE_MAX_BYTES = 50 * 1024 * 1024;
/** How long storing one may take. */
export const FILE_STORE_TIMEOUT_MS = 300_000;

/** The largest document that the server makes text of while one waits. */
export const DOCUMENT_MAX_BYTES = 20 * 1024 * 1024;
/** How long it may take to read a document. */
export const DOCUMENT_READ_TIMEOUT_MS = 90_000;

/** Longest time for which one question may ask the server to hold its answer back. */
export const FILE_PREPARE_WAIT_MAX_MS = 60_000;
/** Longest time that a turn waits for the files of its message. */
export const MESSAGE_FILES_WAIT_MAX_MS = 15 * 60_000;
/** How long nothing but failed answers is borne during that wait. */
export const MESSAGE_FILES_FAILURES_TOLERATED_MS = 90_000;

/** Most files in one answer: a list of this length may be cut. */
export const LIBRARY_LIST_LIMIT = 200;
/** Of the text that the library is searched for. */
export const LIBRARY_QUERY_MAX_LENGTH = 200;
