/**
 * Lists the themes that can be chosen, with their labels and the one that stands in for an unknown
 * value.
 */
export const THEME_CHOICES = ['system', 'light', 'dark'] as const;
export type ThemeChoice = (typeof THEME_CHOICES)[number];

export const DEFAULT_THEME: ThemeChoice = 'system';

/** What the application menu and the settings call them. */
export const THEME_LABELS: Readonly<Record<ThemeChoice, string>> = {
  system: 'Системная',
  light: 'Светлая',
  dark: 'Тёмная',
};

/**
 * Compares exactly: "Dark", null or a number gives "system".
 */
export function readThemeChoice(value: unknown): ThemeChoice {
  return THEME_CHOICES.find((choice) => choice === value) ?? DEFAULT_THEME;
}
