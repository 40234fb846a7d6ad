/*
 * Tries the page's scripts on the browser's real globals: the bridge must stay as it was exposed,
 * and `window.prompt` must return without a dialog.
 */
import { expect, test, vi } from 'vitest';
import { exposeBridge } from './expose-bridge.ts';
import { createFakeMainProcess } from './fake-main-process.ts';
import { replacePrompt } from './page-prompt.ts';

test('the page can neither add to its bridge nor replace any of it', () => {
  exposeBridge(createFakeMainProcess().transport);
  const bridge = Reflect.get(globalThis, 'orvanta') as Record<string, Record<string, unknown>>;
  expect(Object.keys(bridge)).toHaveLength(16);
  expect(Reflect.set(globalThis, 'orvanta', {})).toBe(false);
  expect(Reflect.deleteProperty(globalThis, 'orvanta')).toBe(false);
  // `Object.freeze` reaches one level deep, so the bridge and each of its groups are tried
  // separately.
  for (const place of [bridge, ...Object.values(bridge)]) {
    expect(Reflect.set(place, Object.keys(place)[0]!, () => {})).toBe(false);
    expect(Reflect.set(place, 'invoke', () => {})).toBe(false);
  }
});

test('a web page that asks by a dialog is answered at once, and the main process hears of it', () => {
  const send = vi.fn();
  replacePrompt({ send });
  expect(window.prompt('Имя?')).toBe(null);
  // One call with the channel alone: the question's text isn't passed on.
  expect(send.mock.calls).toEqual([['browser-page:prompt']]);
});
