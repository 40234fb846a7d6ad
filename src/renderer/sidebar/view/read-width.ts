/** A number of pixels above 0; anything else counts as not remembered. */
export function readWidth(value: unknown): number | null {
  return typeof value === 'number' && Number.isFinite(value) && value > 0 ? value : null;
}
