/*
 * Checks how an icon's type is settled, by the declared type or else by the first bytes, and that
 * repeated asking reads it once.
 */
import { expect, test, vi } from 'vitest';
import { createTestLog } from '../server/test-log.ts';
import { createSiteIcons } from './site-icons.ts';

const PNG = Uint8Array.of(137, 80, 78, 71);

test.each([
  ['image/svg+xml; charset=utf-8', Uint8Array.of(60), 'data:image/svg+xml;base64,PA=='],
  ['text/html', PNG, 'data:image/png;base64,iVBORw=='],
  ['text/html', Uint8Array.of(60), null],
  ['image/png', new Uint8Array(), null],
])('an icon served as %s with the bytes %o becomes %s', async (contentType, bytes, icon) => {
  const read = vi.fn<() => Promise<{ contentType: string; bytes: Uint8Array }>>(async () => ({ contentType, bytes }));
  const loaded: string[] = [];
  const icons = createSiteIcons({ read, onLoaded: (address) => void loaded.push(address), ...createTestLog() });
  // The entry is stored before the read is awaited, so the second call finds it and starts
  // nothing.
  expect([icons.get('https://a.ru/icon'), icons.get('https://a.ru/icon')]).toEqual([null, null]);
  await Promise.resolve();
  await Promise.resolve();
  expect([icons.get('https://a.ru/icon'), loaded.length]).toEqual([icon, icon === null ? 0 : 1]);
  // Holds for icons that came to null too: they are retried only after RETRY_MS.
  expect(read).toHaveBeenCalledOnce();
});
