import { icons } from 'lucide-react';

/** By the names that presets call them by. */
export const ALL_ICONS = new Map(Object.entries(icons).map(([name, icon]) => [kebabCase(name), icon]));

function kebabCase(name: string): string {
  return name.replace(/(?<=[a-z\d])(?=[A-Z])|(?<=[A-Za-z])(?=\d)/g, '-').toLowerCase();
}
