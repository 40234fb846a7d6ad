// They stand apart from the schemas, which the interface page needn't load.

/** Most files in one answer: a list of this length may be cut. */
export const LIBRARY_LIST_LIMIT = 200;
/** Of the text that the library is searched for. */
export const LIBRARY_QUERY_MAX_LENGTH = 200;
