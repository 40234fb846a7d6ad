/*
 * Runs a table of failed skill and task calls through the reader and then the failure wording, and
 * compares the resulting Russian line.
 */
import { expect, test } from 'vitest';
import { call } from '../../testing/test-parts.ts';
import { readSubagentCall, subagentFailure } from './subagent-call.ts';

/**
 * At 250 letters it passes the limit of 200, so the last row expects 200 letters and an ellipsis.
 */
const long = 'а'.repeat(250);

test.each([
  [
    'skill',
    { name: 'a', description: 'b' },
    'Error: Skill "a" not found. Available: b',
    'Навык «a» не найден среди доступных',
  ],
  ['skill', { name: ' ', skill: 'b' }, '\n ToolError: no\nmore', 'Навык «b» не сработал: no'],
  ['task', { description: 'Найти' }, 'Tool execution aborted', 'Подзадача «Найти» остановлена вместе с ходом'],
  ['task', {}, ' \nError: ', 'Подзадача не сработала, причина неизвестна'],
  ['task', {}, long, `Подзадача не сработала: ${'а'.repeat(200)}…`],
])('a failed %s with %o tells why: %s', (tool, args, result, line) => {
  const failed = readSubagentCall(call(tool, args, { result, isError: true }), false);
  expect(failed && subagentFailure(failed)).toBe(line);
});
