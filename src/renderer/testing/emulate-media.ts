import { cdp } from 'vitest/browser';

/** Has the browser report these media features, such as the dark theme, until it is told others. */
export function emulateMedia(features: Record<string, string>): Promise<unknown> {
  const browser = cdp() as unknown as { send(command: string, settings: object): Promise<unknown> };
  const wanted = Object.entries(features).map(([name, value]) => ({ name, value }));
  return browser.send('Emulation.setEmulatedMedia', { features: wanted });
}
