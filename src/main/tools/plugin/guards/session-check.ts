/** How long a call waits until it is known which chat it belongs to. */
export const SESSION_CHECK_MS = 10_000;
