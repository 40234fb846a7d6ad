import { expect, test } from 'vitest';
import type { ToolCallPart } from '../../thread-runtime/thread-message.ts';
import type { TurnStep } from '../steps/turn-step.ts';
import type { StepStatus } from '../steps/wording/tool-wording.ts';
import { failureLine, stepContent } from './step-content.ts';

const step = (change: Partial<TurnStep> = {}): TurnStep => ({
  key: 'tool:1#0',
  index: 0,
  kind: 'tool',
  status: 'done',
  label: 'Прочитал «a.txt»',
  object: null,
  tally: null,
  reason: null,
  facts: [],
  subtask: null,
  browser: null,
  action: null,
  solo: false,
  ...change,
});

const call = (change: Partial<ToolCallPart> = {}): ToolCallPart => ({
  type: 'tool-call',
  toolCallId: '1',
  toolName: 'read',
  args: { path: 'a.txt' },
  result: 'Раз\n',
  ...change,
});

const FACT = { label: 'Запрос', value: 'отчёт' };
const ARGS = '{\n  "path": "a.txt"\n}';

test('a step opens what it brought, how the tool told it, and with what it was called', () => {
  expect(stepContent(step(), call())).toEqual({ facts: [], output: 'Раз', raw: 'Раз\n', technical: ARGS, images: [] });
});

test('what failed shows no output of its own, but the raw one', () => {
  const failed = stepContent(step({ status: 'failed-final' }), call({ isError: true }));
  expect(failed).toMatchObject({ output: '', raw: 'Раз\n', technical: ARGS });
});

test('a search for tools and the checks of a dashboard tell their facts only', () => {
  const search = call({ toolName: 'orvanta_search_tools' });
  const facts = { facts: [FACT], output: '', raw: '' };
  expect(stepContent(step({ facts: [FACT] }), search)).toMatchObject({ ...facts, technical: '' });
  expect(stepContent(step({ facts: [FACT], checks: 2 }), call())).toMatchObject({ ...facts, technical: ARGS });
});

test('nothing opens under a call that a connector refused, or that has nothing to tell', () => {
  const refused = call({ toolName: 'crm-list', result: 'connector_not_connected: sign in', isError: true });
  expect(stepContent(step({ status: 'failed-final' }), refused)).toBeNull();
  expect(stepContent(step(), call({ args: {}, result: '' }))).toBeNull();
});

test.each<[StepStatus, string | null, string | null]>([
  ['done', null, null],
  ['failed-final', 'Файл не найден', 'Файл не найден.'],
  ['failed-continued', null, 'Ассистент продолжил без него.'],
  ['failed-continued', 'Файл не найден', 'Файл не найден. Ассистент продолжил без него.'],
])('a %s step with the reason «%s» is told as «%s»', (status, reason, line) => {
  expect(failureLine({ status, reason })).toBe(line);
});
