import type { Bounds } from './browser-thread.ts';

export interface Point {
  readonly x: number;
  readonly y: number;
}

/** Where the shown page lies in the window, for the agent's cursor on its way between the two. */
export interface CursorFrame {
  readonly bounds: Bounds;
  readonly appZoom: number;
  readonly pageZoom: number;
}
