/*
 * Takes one document through the runtime's whole life in a single test: a call before the start,
 * the first start, a repeated one, then failing calls. The steps share the page's global object,
 * where the runtime stays once defined, so their order matters.
 */
import { expect, test } from 'vitest';
import type { PagePart } from '../commands/page-commands.ts';
import { callRuntime } from './call-runtime.ts';
import { startTestRuntime } from './test-runtime.ts';

test('gives a document its commands once', async () => {
  expect(await callRuntime('ping', {})).toEqual({ kind: 'absent' });
  const part: PagePart = (runtime) => {
    // Shows how often the part ran: a second run would register a new closure, and the clock would
    // answer 0 again instead of 1.
    let asked = 0;
    runtime.command('spirit.clock', () => ({ now: asked++, t0: null }));
    runtime.command('blur', () => Promise.reject(new Error('The page is gone')));
  };

  const { ask, messages } = startTestRuntime(part);
  expect([await ask('ping', {}), await ask('spirit.clock', {})]).toEqual(['pong', { now: 0, t0: null }]);
  // Again in the same document: the state of its parts stays.
  const again = startTestRuntime(part);
  expect(await again.ask('spirit.clock', {})).toEqual({ now: 1, t0: null });
  // The second start returns before it posts, so only the first adds a message.
  expect([...messages, ...again.messages]).toEqual([{ kind: 'page-ready', url: location.href, top: window === top }]);

  expect(await callRuntime('blur', {})).toEqual({ kind: 'error', error: 'The page is gone' });
  expect(await callRuntime('pageKey', {})).toEqual({ kind: 'error', error: 'Unknown spirit command: pageKey' });
  expect(() => Object.assign(globalThis, { __orvanta: null })).toThrow(TypeError);
  expect(Object.keys(globalThis)).not.toContain('__orvanta');
});
