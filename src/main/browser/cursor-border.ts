import type { CursorFrame, Point } from '../../shared/cursor-frame.ts';

/** Hands the agent's cursor over between the window and a page of the browser. */
export interface CursorBorder {
  frame(): CursorFrame | null;
  intoPage(point: unknown): Promise<Point | null>;
}
