/** The largest file that can be attached or kept. Stands apart from the schemas, which the interface page needn't load. */
export const FILE_MAX_BYTES = 50 * 1024 * 1024;
