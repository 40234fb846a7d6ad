/**
 * Turns loudness levels into bars for a lane of a given width, and milliseconds into a clock
 * label. pushLevel adds to a bounded track, barsThatFit gives the size that fitTrack pads or cuts
 * it to, and barHeight draws each level.
 */
export const BAR_WIDTH_PX = 3;
export const BAR_GAP_PX = 2;
/** No window is wider. */
const MAX_FIELD_PX = 8000;
/**
 * 1600 levels. The two sizes above must be set before this call runs.
 */
const TRACK_HISTORY = barsThatFit(MAX_FIELD_PX);

/** How loud it was, from 0 to 1, the newest last. */
export type LevelTrack = readonly number[];

export function pushLevel(track: LevelTrack, level: number): LevelTrack {
  return [...track, withinOne(level)].slice(-TRACK_HISTORY);
}

export function barsThatFit(widthPx: number): number {
  // The last bar needs no gap behind it, so one gap is added to the width before dividing.
  return widthPx < BAR_WIDTH_PX ? 0 : Math.floor((widthPx + BAR_GAP_PX) / (BAR_WIDTH_PX + BAR_GAP_PX));
}

/** One level a bar, silence before the first. */
export function fitTrack(track: LevelTrack, size: number): LevelTrack {
  // Needed because slice(-0) would give the whole track, and the padding would then get a negative
  // length.
  if (size <= 0) return [];
  const latest = track.slice(-size);
  return [...Array<number>(size - latest.length).fill(0), ...latest];
}

const SILENT_BAR_PERCENT = 8;

export function barHeight(level: number): string {
  return `${Math.round(SILENT_BAR_PERCENT + withinOne(level) * (100 - SILENT_BAR_PERCENT))}%`;
}

export function elapsedLabel(ms: number): string {
  const seconds = Math.max(0, Math.floor(ms / 1000));
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`;
}

function withinOne(level: number): number {
  return Math.min(Math.max(level, 0), 1);
}
