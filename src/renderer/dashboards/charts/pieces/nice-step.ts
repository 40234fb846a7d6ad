/** The nearest larger step that people count in: 1, 2, 2.5, 5, 10 and so on. */
export function niceStep(raw: number): number {
  const power = 10 ** Math.floor(Math.log10(raw));
  return ([1, 2, 2.5, 5].find((step) => step * power >= raw) ?? 10) * power;
}
