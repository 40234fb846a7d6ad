/*
 * Runs the real forwarding against a fake main process and a bare event target that stands in for
 * the window. Each setup puts a mock in the place of `console.error`, installs the forwarding over
 * it, and teardown puts the true one back. The tests then raise errors and read what arrived as
 * log records and what the mock still got.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createBridge } from '../../bridge/bridge.ts';
import { createFakeMainProcess } from '../../bridge/fake-main-process.ts';
import { installRendererLogging } from './renderer-logging.ts';

const main = createFakeMainProcess();
const page = new EventTarget();
const written = vi.fn();
const console_ = console.error;

beforeEach(() => {
  vi.stubGlobal('window', page);
  vi.stubGlobal('orvanta', createBridge(main.transport));
  // Set before the installation, which keeps the function it finds here and calls it for each
  // write.
  console.error = written;
  installRendererLogging();
});

afterEach(() => {
  console.error = console_;
  vi.unstubAllGlobals();
});

test('what goes wrong in the page reaches the log of the main process, whatever was thrown or written', () => {
  const failure = new TypeError('no chat');
  page.dispatchEvent(Object.assign(new Event('error'), { error: failure }));
  // Without an error object the message is all there is, so the expected record has no stack.
  page.dispatchEvent(Object.assign(new Event('error'), { message: 'Script error.' }));
  page.dispatchEvent(Object.assign(new Event('unhandledrejection'), { reason: { code: 7 } }));
  console.error(failure);
  console.error('a', { x: 1 }, 2n, undefined);

  const { stack } = failure;
  expect(main.received('logRecord').map(({ message, fields }) => [message, fields])).toEqual([
    ['TypeError: no chat', { source: 'window.error', stack }],
    ['Script error.', { source: 'window.error' }],
    ['{"code":7}', { source: 'unhandledrejection' }],
    ['TypeError: no chat', { source: 'console.error', stack }],
    ['a {"x":1} 2 undefined', { source: 'console.error' }],
  ]);
  expect(written.mock.calls).toEqual([[failure], ['a', { x: 1 }, 2n, undefined]]);
});

test('a log that can’t be reached is no further failure', () => {
  vi.stubGlobal('orvanta', {
    log: {
      record() {
        throw new Error('gone');
      },
    },
  });
  // First a bridge that throws, then no bridge at all.
  expect(() => console.error('lost')).not.toThrow();
  vi.stubGlobal('orvanta', undefined);
  expect(() => console.error('lost')).not.toThrow();
});
