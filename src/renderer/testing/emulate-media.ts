import { onTestFinished } from 'vitest';
import { cdp } from 'vitest/browser';

const report = (features: readonly { readonly name: string; readonly value: string }[]): Promise<unknown> => {
  const browser = cdp() as unknown as { send(command: string, settings: object): Promise<unknown> };
  return browser.send('Emulation.setEmulatedMedia', { features });
};

/** Has the browser report these media features, such as the dark theme, until the test ends or it is told others. */
export async function emulateMedia(features: Record<string, string>): Promise<void> {
  // The next test file may run in the same page.
  onTestFinished(async () => void (await report([])));
  await report(Object.entries(features).map(([name, value]) => ({ name, value })));
}
