/** The engine that the application is made for. */
export const PINNED_OPENCODE_VERSION = '1.18.4';
