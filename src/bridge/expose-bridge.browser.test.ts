/*
 * Exposes the bridge over a fake main process, then tries to replace, delete and extend it through
 * `Reflect`, which reports a refusal as false instead of throwing.
 */
import { expect, test } from 'vitest';
import { exposeBridge } from './expose-bridge.ts';
import { createFakeMainProcess } from './fake-main-process.ts';

test('the page can neither add to its bridge nor replace any of it', () => {
  exposeBridge(createFakeMainProcess().transport);
  const bridge = Reflect.get(globalThis, 'orvanta') as Record<string, Record<string, unknown>>;
  expect(Object.keys(bridge)).toHaveLength(16);
  expect(Reflect.set(globalThis, 'orvanta', {})).toBe(false);
  expect(Reflect.deleteProperty(globalThis, 'orvanta')).toBe(false);
  for (const place of [bridge, ...Object.values(bridge)]) {
    expect(Reflect.set(place, Object.keys(place)[0]!, () => {})).toBe(false);
    // A key that isn't there yet tests adding; the line above tests replacing.
    expect(Reflect.set(place, 'invoke', () => {})).toBe(false);
  }
});
