/** Below 500, these say "not now" and not "no": the session has expired, or the server is busy. */
const NOT_NOW: ReadonlySet<number> = new Set([401, 408, 425, 429]);

/** Whether the server may well take later what it has refused with this status. */
export function isPassingRefusal(status: number): boolean {
  return status >= 500 || NOT_NOW.has(status);
}
