/*
 * Checks in a real page that the scripts' commands are installed once per document and that the
 * bridge turns each outcome into an answer. The steps share one document and build on each other,
 * so their order matters.
 */
import { expect, test } from 'vitest';
import type { PagePart } from '../../page-commands/page-commands.ts';
import { spiritBridge } from './spirit-bridge.ts';
import { startSpirit } from './test-spirit.ts';

test('gives a document its commands once', async () => {
  // Has to run before startSpirit, while the document has no spirit to find.
  expect(await spiritBridge('ping', {})).toEqual({ kind: 'absent' });
  const part: PagePart = (spirit) => {
    // The counter lives in the closure of one run of the part, so its value tells which run's
    // command is answering.
    let asked = 0;
    spirit.command('spirit.clock', () => ({ now: asked++, t0: null }));
    spirit.command('blur', () => Promise.reject(new Error('The page is gone')));
  };

  const { ask, messages } = startSpirit(part);
  expect([await ask('ping', {}), await ask('spirit.clock', {})]).toEqual(['pong', { now: 0, t0: null }]);
  // Again in the same document: the state of its parts stays.
  const again = startSpirit(part);
  // A value of 1 shows that the first run's counter is still in use; a newly installed command
  // would have answered 0.
  expect(await again.ask('spirit.clock', {})).toEqual({ now: 1, t0: null });
  // Two starts, yet a single page-ready message between them.
  expect([...messages, ...again.messages]).toEqual([{ kind: 'page-ready', url: location.href, top: window === top }]);

  expect(await spiritBridge('blur', {})).toEqual({ kind: 'error', error: 'The page is gone' });
  // The part registers no pageKey, so a name the types allow still fails at run time, as an error
  // and not as 'absent'.
  expect(await spiritBridge('pageKey', {})).toEqual({ kind: 'error', error: 'Unknown spirit command: pageKey' });
  // Page code can neither replace the global nor come across it when listing keys.
  expect(() => Object.assign(globalThis, { __orvanta: null })).toThrow(TypeError);
  expect(Object.keys(globalThis)).not.toContain('__orvanta');
});
