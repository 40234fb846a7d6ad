import type { Dispose } from '../listeners.ts';

export type ThemeSource = 'system' | 'light' | 'dark';

export interface Theme {
  /** What pages show now, with the source taken into account. */
  readonly dark: boolean;
  readonly source: ThemeSource;
  setSource(source: ThemeSource): void;
  /** `dark` has changed, by the system or by `setSource`. */
  onChanged(listener: () => void): Dispose;
}
