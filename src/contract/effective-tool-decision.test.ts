/*
 * Checks how a stored decision, the tool's group and the always-ask flag combine: a stored
 * decision replaces the group's default, and the flag turns only an allow into an ask.
 */
import { expect, test } from 'vitest';
import { effectiveToolDecision } from './effective-tool-decision.ts';

test.each([
  [null, 'read', false, 'allow'],
  [null, 'read', true, 'ask'],
  [null, 'write', false, 'ask'],
  [null, 'destructive', false, 'ask'],
  ['allow', 'destructive', false, 'allow'],
  ['allow', 'read', true, 'ask'],
  ['block', 'read', true, 'block'],
] as const)(
  'decision %s for a tool that is "%s", always asking: %s, comes to "%s"',
  (stored, group, always, effective) => {
    expect(effectiveToolDecision(stored, group, always)).toBe(effective);
  },
);
