import * as lucide from 'lucide-react';

/** Every icon by the name that presets call it by. */
export const BY_NAME = new Map(Object.entries(lucide.icons).map(([name, icon]) => [iconName(name), icon]));

/** In the order in which they are offered. */
export const PRESET_ICON_NAMES: readonly string[] = [...BY_NAME.keys()].sort();

type PresetIconDrawing = (typeof lucide.icons)[keyof typeof lucide.icons];

let olderNames: ReadonlyMap<string, PresetIconDrawing> | null = null;

export function presetIconOf(name: string): PresetIconDrawing | undefined {
  const icon = BY_NAME.get(name);
  if (icon) return icon;
  olderNames ??= readOlderNames();
  return olderNames.get(name);
}

/** Presets that were stored long ago may hold names that the set has since replaced. Few do, and there are thousands. */
function readOlderNames(): ReadonlyMap<string, PresetIconDrawing> {
  const drawings = new Set<unknown>(BY_NAME.values());
  return new Map(
    Object.entries(lucide).flatMap(([name, value]) =>
      drawings.has(value) ? [[iconName(name), value as PresetIconDrawing]] : [],
    ),
  );
}

export const presetIconKnown = (name: string) => presetIconOf(name) !== undefined;

/** The first names that hold every word. */
export function searchPresetIcons(query: string, limit: number): readonly string[] {
  const words = query.toLowerCase().split(/[\s-]+/);
  return PRESET_ICON_NAMES.filter((name) => words.every((word) => name.includes(word))).slice(0, limit);
}

function iconName(component: string): string {
  return component.replace(/(?<=[a-z\d])(?=[A-Z])|(?<=[A-Za-z])(?=\d)/g, '-').toLowerCase();
}
