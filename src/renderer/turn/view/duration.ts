/** «2 мин 5 с»: never less than a second, and no seconds beside hours. */
export function formatDuration(milliseconds: number): string {
  const seconds = Math.max(1, Math.round(milliseconds / 1000));
  const hours = Math.floor(seconds / 3600);
  const minutes = Math.floor(seconds / 60) % 60;
  const rest = seconds % 60;
  const pieces =
    hours > 0 ? [[hours, 'ч'] as const, [minutes, 'мин'] as const] : [[minutes, 'мин'] as const, [rest, 'с'] as const];
  return pieces
    .filter(([count]) => count > 0)
    .map(([count, unit]) => `${count} ${unit}`)
    .join(' ');
}
