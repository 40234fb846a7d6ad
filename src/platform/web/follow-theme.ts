import type { FrameProcess } from '../chromium/frame-processes.ts';
import type { Theme } from '../services/system-theme.ts';

export type ShownTheme = Pick<Theme, 'dark' | 'onChanged'>;

/** Sites that have dark colours show them where the program does. */
export function followTheme({ session }: FrameProcess, theme: ShownTheme): void {
  const tell = () => {
    const features = [{ name: 'prefers-color-scheme', value: theme.dark ? 'dark' : 'light' }];
    session.send('Emulation.setEmulatedMedia', { features }).catch(() => {}); // The frame has just gone.
  };
  tell();
  session.onClosed(theme.onChanged(tell));
}
