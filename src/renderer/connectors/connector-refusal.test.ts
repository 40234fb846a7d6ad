/*
 * Pins down when a failed tool call counts as a connector's refusal: the failure flag is true, the
 * result opens with a known code and a colon, and the tool name splits into a connector and a
 * tool.
 */
import { expect, test } from 'vitest';
import { readRefusal } from './connector-refusal.ts';

test.each([
  ['orvanta_mail-send-all', 'unauthorized: 401', true, { kind: 'access_refused', slug: 'mail', tool: 'send-all' }],
  ['orvanta_mail-send', 'unauthorized: 401', undefined, null],
  ['orvanta_mail-send', 'Error unauthorized: 401', true, null],
  ['orvanta_mail-send', 'quota_exceeded: later', true, null],
  ['orvanta_-send', 'unauthorized: 401', true, null],
  ['orvanta_search_tools', 'unauthorized: 401', true, null],
])('a connector refuses %s with %j (failed: %s)', (toolName, result, isError, refusal) => {
  expect(readRefusal(toolName, result, isError)).toEqual(refusal);
});
