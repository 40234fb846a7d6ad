/** Stands apart from the schemas, so that the interface page can know it without them. */
export const FILE_MAX_BYTES = 50 * 1024 * 1024;
