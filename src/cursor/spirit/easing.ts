/**
 * Shapes progress and bounds values for motion: here a quarter gives 4 × 0.25³ = 0.0625.
 */
export const ease = (part: number) => (part < 0.5 ? 4 * part ** 3 : 1 - (2 - 2 * part) ** 3 / 2);

export function sstep(part: number): number {
  // Clamped first, as the cubic turns back outside 0 to 1.
  const inside = clamp(part, 0, 1);
  return inside * inside * (3 - 2 * inside);
}

export const approach = (value: number, target: number, most: number) =>
  value < target ? Math.min(target, value + most) : Math.max(target, value - most);

/** `low` where the two leave no room. */
export const clamp = (value: number, low: number, high: number) => Math.max(low, Math.min(high, value));
