/*
 * Checks how a tool's decision comes about from the person's choice, its group and `alwaysAsk`,
 * how a group sums up its tools, and how the search matches.
 */
import { expect, test } from 'vitest';
import type { ConnectorTool } from '../connector-list.ts';
import { toolKey } from '../tool-decisions.ts';
import { decisionOfTool, groupDecision, matchesQuery } from './tool-choices.ts';

const tool = (name: string, group: ConnectorTool['group'], alwaysAsk = false): ConnectorTool => ({
  ...{ name, group, alwaysAsk },
  description: 'Ищет Сделки',
});
const FIND = tool('find', 'read');
const PEEK = tool('peek', 'read', true);
const SEND = tool('send', 'write');

test('what the person hasn’t decided follows its group, and the administrator’s question stays whatever they decide', () => {
  // Everything is allowed here, so that any `ask` that is left must come from `alwaysAsk`.
  const decided = new Map([FIND, PEEK, SEND].map(({ name }) => [toolKey('crm', name), 'allow'] as const));
  const all = (decisions: typeof decided) => [FIND, PEEK, SEND].map((each) => decisionOfTool('crm', each, decisions));
  expect(all(new Map())).toEqual(['allow', 'ask', 'ask']);
  expect(all(decided)).toEqual(['allow', 'ask', 'allow']);
  // PEEK keeps asking while FIND is allowed, hence no common decision.
  expect(groupDecision('crm', [FIND, PEEK], decided)).toBe('mixed');
  expect(groupDecision('crm', [FIND, SEND], decided)).toBe('allow');
});

test('a tool is found by its name and by what it does', () => {
  // A blank query is trimmed to nothing and matches every tool; the Cyrillic one is found in the
  // description, in spite of its spaces and case.
  expect(['  ', 'FIND', ' сделки ', 'письма'].map((query) => matchesQuery(FIND, query))).toEqual([
    true,
    true,
    true,
    false,
  ]);
});
