/**
 * A function that takes a message and, optionally, named details beside it.
 */
export type Log = (message: string, fields?: Record<string, unknown>) => void;
