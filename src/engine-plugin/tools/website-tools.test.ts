/*
 * Holds the browser rules and the tool definitions together: a tool that the rules do not mention,
 * or an example call that the schemas refuse, fails here.
 */
import { expect, it } from 'vitest';
import { z } from 'zod';
import browserRules from '../../../resources/agent/browser-rules.md?raw';
import type { ToolDefinition } from '../engine-interface.ts';
import { actingTools, readingTools } from './website-tools.ts';

const tools: Readonly<Record<string, Pick<ToolDefinition, 'args'>>> = { ...readingTools(z), ...actingTools(z) };

it('offers every tool and takes every call that the rules of the browser show', () => {
  for (const name of Object.keys(tools)) expect(browserRules).toContain(`\`${name}`);
  const calls = [...browserRules.matchAll(/`(\w+)\{(.+?)\}`/g)];
  // Without this, a pattern that matches nothing would let the loop below pass unnoticed.
  expect(calls.length).toBeGreaterThan(10);
  for (const [call, name = '', given = ''] of calls) {
    // From go{ref:"l12"} this takes ref and "l12". The split is plain, so example values cannot
    // contain a colon or a comma with a space.
    for (const [argument = '', value] of given.split(', ').map((each) => each.split(':'))) {
      const schema = tools[name]?.args[argument];
      expect(schema, call).toBeDefined();
      if (value) expect(schema!.safeParse(JSON.parse(value)).success, call).toBe(true);
    }
  }
  const steps = [...browserRules.matchAll(/`(\{"primitive".+?\})`/g)].map(([, step = '']) => JSON.parse(step));
  expect(z.strictObject(tools.flow!.args).safeParse({ steps }).success).toBe(true);
});
