/**
 * What the clock on the wall shows, counted as if it were UTC: every day has 24 hours, and the UTC methods of `Date`
 * read and write it.
 */
export type WallClock = number;

export function wallClockAt(moment: number): WallClock {
  const local = new Date(moment);
  return Date.UTC(
    local.getFullYear(),
    local.getMonth(),
    local.getDate(),
    local.getHours(),
    local.getMinutes(),
    local.getSeconds(),
    local.getMilliseconds(),
  );
}

/** A clock that the night of a change skips lands as far after the gap; one that it repeats is taken the first time. */
export function momentAt(wallClock: WallClock): number {
  const shown = new Date(wallClock);
  return new Date(
    shown.getUTCFullYear(),
    shown.getUTCMonth(),
    shown.getUTCDate(),
    shown.getUTCHours(),
    shown.getUTCMinutes(),
    shown.getUTCSeconds(),
    shown.getUTCMilliseconds(),
  ).getTime();
}
