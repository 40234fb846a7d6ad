import type { Application } from '../application/application.ts';
import type { FrameProcess } from '../chromium/frame-processes.ts';
import { createListeners } from '../listeners.ts';
import type { Theme } from '../services/system-theme.ts';

export interface ShownTheme extends Pick<Theme, 'dark' | 'onChanged'> {
  /** The system wants little to move. */
  readonly reducedMotion?: boolean;
}

/** Sites that have dark colours show them where the program does, and those that can stand still do. */
export function followTheme({ session }: FrameProcess, theme: ShownTheme): void {
  const tell = () => {
    const features = [
      { name: 'prefers-color-scheme', value: theme.dark ? 'dark' : 'light' },
      { name: 'prefers-reduced-motion', value: theme.reducedMotion ? 'reduce' : 'no-preference' },
    ];
    session.send('Emulation.setEmulatedMedia', { features }).catch(() => {}); // The frame has just gone.
  };
  tell();
  session.onClosed(theme.onChanged(tell));
}

/** Only a page of the program knows what the system wants: sites are drawn where there is no screen. */
export function withMotion(theme: Theme, { onPage }: Pick<Application, 'onPage'>): ShownTheme {
  const changes = createListeners();
  let reducedMotion = false;
  onPage((page) =>
    page.onReducedMotion((isReduced) => {
      if (isReduced === reducedMotion) return;
      reducedMotion = isReduced;
      changes.tell();
    }),
  );
  return {
    get dark() {
      return theme.dark;
    },
    get reducedMotion() {
      return reducedMotion;
    },
    onChanged(listener) {
      const stops = [theme.onChanged(listener), changes.add(listener)];
      return () => {
        for (const stop of stops) stop();
      };
    },
  };
}
