/*
 * Pins down what opens under a step and which line a failed one gets. The cases build a tool call,
 * take its step from a one-part view, and pass both to the function under test, sometimes with
 * fields of the step replaced.
 */
import { expect, test } from 'vitest';
import { call, read, viewOf } from '../../testing/test-parts.ts';
import type { ToolCallPart } from '../../thread-runtime/thread-message.ts';
import type { TurnStep } from '../steps/turn-step.ts';
import type { StepStatus } from '../steps/wording/tool-wording.ts';
import { failureLine, stepContent } from './step-content.ts';

/** What opens under the step of a call, or under one that has changed in its answer. */
const opened = (part: ToolCallPart, change: Partial<TurnStep> = {}) =>
  stepContent({ ...viewOf([part]).steps[0]!, ...change }, part);

/**
 * The line break at the end tells the two texts apart: the output loses it, the raw text keeps it.
 */
const RESULT = 'Раз\n';
const FACT = { label: 'Файл', value: 'a.txt' };
const ARGS = '{\n  "filePath": "a.txt"\n}';

test('a step opens what it brought, how the tool told it, and with what it was called', () => {
  const content = { facts: [FACT], output: 'Раз', raw: RESULT, technical: ARGS, images: [] };
  expect(opened(read('a.txt', { result: RESULT }))).toEqual(content);
});

// The status comes from the call's error flag here, and the arguments stay visible as well.
test('what failed shows no output of its own, but the raw one', () => {
  const failed = opened(read('a.txt', { result: RESULT, isError: true }));
  expect(failed).toMatchObject({ output: '', raw: RESULT, technical: ARGS });
});

// Both cases drop the output and the raw text, but only the search also drops its arguments; a
// step with checks still shows them.
test('a search for tools and the checks of a dashboard tell their facts only', () => {
  const search = call('orvanta_search_tools', { query: 'crm' }, { result: '{"tools":[]}' });
  const found = [{ label: 'Нашёл', value: 'ничего' }];
  expect(opened(search)).toMatchObject({ facts: found, output: '', raw: '', technical: '' });
  const checked = opened(read('a.txt', { result: RESULT }), { checks: 2 });
  expect(checked).toMatchObject({ facts: [FACT], output: '', raw: '', technical: ARGS });
});

// Two separate routes lead to null: the refusal returns early despite its result text, while the
// bare call ends with every field empty.
test('nothing opens under a call that a connector refused, or that has nothing to tell', () => {
  expect(opened(call('crm-list', {}, { result: 'connector_not_connected: sign in', isError: true }))).toBeNull();
  expect(opened(call('read'))).toBeNull();
});

// Reasons come without a full stop and the line adds it. Without a reason, a continued step still
// gets its second sentence, and a done step gets null rather than an empty string.
test.each<[StepStatus, string | null, string | null]>([
  ['done', null, null],
  ['failed-final', 'Файл не найден', 'Файл не найден.'],
  ['failed-continued', null, 'Ассистент продолжил без него.'],
  ['failed-continued', 'Файл не найден', 'Файл не найден. Ассистент продолжил без него.'],
])('a %s step with the reason «%s» is told as «%s»', (status, reason, line) => {
  expect(failureLine({ status, reason })).toBe(line);
});
