/*
 * Checks when a tool call counts as a shown dashboard version, by building one call around varying
 * metadata and overrides and reading it back.
 */
import { expect, test } from 'vitest';
import type { ToolCallPart } from '../thread-runtime/thread-message.ts';
import { isTurnDraft, shownVersion } from './dashboard-outcome.ts';

const receipt = { artifactId: 'art-1', version: 2, title: 'Продажи' };
const shown = (metadata: Record<string, unknown>, more: Partial<ToolCallPart> = {}) =>
  shownVersion({
    type: 'tool-call',
    toolCallId: 'call',
    toolName: 'show_artifact',
    args: { spec: '{"version":2}' },
    result: 'ok',
    artifact: { metadata },
    ...more,
  });

test('a call shows a version with what was refused before it', () => {
  // Malformed attempts are dropped piece by piece: 3 leaves the reasons and 'x' leaves the list,
  // while the receipt itself still counts.
  const version = shown({ artifact: receipt, artifactAttempts: [{ reasons: ['a', 3] }, 'x'] });
  expect(version).toEqual({ ...receipt, callId: 'call', spec: '{"version":2}', attempts: [{ reasons: ['a'] }] });
  expect(version && isTurnDraft(version)).toBe(true);
  // `artifactSpec` in the metadata wins over the call's args, so the spec comes back with version
  // 1 and is no turn draft.
  const old = shown({ artifact: { ...receipt, saved: false }, artifactSpec: { version: 1 } });
  expect(old).toEqual({ ...receipt, saved: false, callId: 'call', spec: { version: 1 } });
  expect(old && isTurnDraft(old)).toBe(false);
});

// Each row spoils one condition of an otherwise good call, so a null points to that condition
// alone.
test.each([
  [{ ...receipt, version: 1.5 }, {}],
  [{ ...receipt, version: 0 }, {}],
  [{ ...receipt, version: '1' }, {}],
  [{ ...receipt, saved: 'true' }, {}],
  [{ ...receipt, artifactId: 'a.b' }, {}],
  [{ ...receipt, artifactId: 'a'.repeat(65) }, {}],
  [null, {}],
  [receipt, { isError: true }],
  [receipt, { toolName: 'read' }],
] as const)('the receipt %j with %j shows nothing', (artifact, more) => {
  expect(shown({ artifact }, more)).toBeNull();
});
