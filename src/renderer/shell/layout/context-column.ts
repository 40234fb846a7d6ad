export type ColumnMode = 'beside' | 'squeeze' | 'sheet';

export const CONTEXT_COLUMN_WIDTH = 300;
/** Widths of the chat body. */
const BESIDE_FROM = 1244;
const SHEET_BELOW = 920;

export function columnMode(bodyWidth: number): ColumnMode {
  if (bodyWidth >= BESIDE_FROM) return 'beside';
  return bodyWidth < SHEET_BELOW ? 'sheet' : 'squeeze';
}

/** What the chat leaves free for the column; in wide windows also at the left, so that it stays in the middle. */
export function chatInsets(bodyWidth: number): { readonly left: number; readonly right: number } {
  const mode = columnMode(bodyWidth);
  return {
    left: mode === 'beside' ? Math.min(CONTEXT_COLUMN_WIDTH, bodyWidth - BESIDE_FROM) : 0,
    right: mode === 'sheet' ? 0 : CONTEXT_COLUMN_WIDTH,
  };
}
