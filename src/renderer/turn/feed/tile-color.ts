const TILE_COLORS = [
  'bg-tile-sky',
  'bg-tile-blue',
  'bg-tile-orange',
  'bg-tile-emerald',
  'bg-tile-violet',
  'bg-tile-rose',
] as const;

/** The same site always has the same colour. */
export function tileColor(site: string): string {
  let hash = 0;
  for (const sign of site) hash = (Math.imul(hash, 31) + sign.codePointAt(0)!) >>> 0;
  return TILE_COLORS[hash % TILE_COLORS.length]!;
}
