/*
 * Checks how refused attempts to show one dashboard are told as a single step. specFolds chooses
 * from the parts and the turn's state where each fold stands and which parts lose their step, and
 * foldedStep then rewrites the ordinary step at that place. The helper told runs this chain and
 * keeps only what the person would read.
 */
import { expect, test } from 'vitest';
import type { ToolCallPart } from '../../thread-runtime/thread-message.ts';
import { foldedStep, specFolds } from './spec-folds.ts';
import { type TurnState, toolStep } from './turn-step.ts';

const show = (args: Record<string, unknown>, outcome: Partial<ToolCallPart>): ToolCallPart => ({
  type: 'tool-call',
  toolCallId: 'call',
  toolName: 'show_artifact',
  args,
  ...outcome,
});
const sales = { spec: { title: 'Продажи' } };
/**
 * The wording matters: a failed call whose result holds none of the refusal phrases is tied to no
 * dashboard and never folded.
 */
const refused = (reason: string, args: Record<string, unknown> = sales) =>
  show(args, { isError: true, result: `The spec was not accepted:\n- ${reason}` });
/**
 * A shown call is known both by its arguments and by its artifact id, so later calls that name
 * only "art" belong to the same dashboard.
 */
const shown = (args: Record<string, unknown> = sales) =>
  show(args, {
    result: 'ok',
    artifact: { metadata: { artifact: { artifactId: 'art', version: 1, title: 'Продажи' } } },
  });

/**
 * The index kept here is that of the part, so gaps show which parts were hidden.
 */
function told(parts: readonly ToolCallPart[], state: TurnState = 'done') {
  const { at, hidden } = specFolds(parts, state);
  const context = { connectors: [], documents: new Map<string, string>() };
  return parts.flatMap((part, index) => {
    if (hidden.has(index)) return [];
    const place = { key: `${index}`, state, context, continued: false, awaiting: false, browserHandover: null };
    const step = toolStep(part, { ...place, index });
    const fold = at.get(index);
    const { label, reason, facts } = fold ? foldedStep(step, fold) : step;
    return [{ index, label, reason, facts: facts.map(({ label: name, value }) => `${name}: ${value}`) }];
  });
}

// The refusals at 0, 1 and 2 come before the success at 3, so their fold stands at the first of
// them and hides the other two.
test('refused attempts become one step before the dashboard that was shown in the end', () => {
  const [checks, last, ...others] = told([
    refused('column "a" is not in the dataset'),
    refused('?'),
    refused('?'),
    shown(),
  ]);
  expect(checks).toEqual({
    index: 0,
    label: 'Проверил и поправил дашборд (3)',
    reason: null,
    facts: [
      'Проверка 1: не нашёл в данных колонку «a»',
      'Проверка 2: модель собрала дашборд с ошибками и не смогла их исправить',
      'Проверка 3: модель собрала дашборд с ошибками и не смогла их исправить',
    ],
  });
  expect(last).toMatchObject({ index: 3, label: 'Создал дашборд' });
  expect(others).toEqual([]);
});

test('attempts that led to nothing are one check while the turn runs, and one failure afterwards', () => {
  const parts = [
    shown(),
    refused('too large', { artifactId: 'art' }),
    refused('spec is required', { artifactId: 'art' }),
  ];
  // The success at 0 precedes both refusals, so they form one open fold. It stands at its first
  // part while the turn runs and at its last one afterwards, hence index 1 here and 2 below.
  expect(told(parts, 'running')[1]).toMatchObject({ index: 1, label: 'Проверяю дашборд (2)', reason: null });
  expect(told(parts)[1]).toEqual({
    index: 2,
    label: 'Создаю дашборд — не удалось',
    reason: 'Не получилось собрать дашборд: модель не прислала дашборд',
    facts: ['Попытка 1: данных слишком много для дашборда', 'Попытка 2: модель не прислала дашборд'],
  });
});

// The first refusal has another spec, so the later success doesn't cover it.
test('other dashboards and other failures are left alone', () => {
  const unreachable = show(sales, { isError: true, result: 'The server could not be reached' });
  const parts = [refused('?', { spec: '{"title":"Склад"}' }), unreachable, shown()];
  expect(told(parts).map(({ index, label }) => [index, label])).toEqual([
    [0, 'Создаю дашборд — не удалось'],
    [1, 'Создаю дашборд — не удалось'],
    [2, 'Создал дашборд'],
  ]);
});

test('a turn knows whether a dashboard has attempts left', () => {
  const spent = refused('attempts on this dashboard are spent');
  // Only the last refusal decides whether attempts are spent, so swapping the two turns the answer
  // to false.
  expect(specFolds([refused('?'), spent], 'done').at.get(1)).toMatchObject({ kind: 'unbuilt', spent: true });
  expect(specFolds([spent, refused('?')], 'done').at.get(1)).toMatchObject({ kind: 'unbuilt', spent: false });
});

test('a folded step stays the same object while other parts change', () => {
  const parts = [refused('?'), refused('?')];
  const context = { connectors: [], documents: new Map<string, string>() };
  const step = toolStep(refused('?'), {
    index: 0,
    key: '0',
    state: 'running',
    context,
    continued: false,
    awaiting: false,
    browserHandover: null,
  });
  // The copied array holds the same parts and must hit the stored step; a third refusal must
  // replace it.
  const folds = [parts, [...parts], [...parts, refused('?')]].map((each) => specFolds(each, 'running').at.get(0));
  const [first, again, grown] = folds.map((fold) => fold && foldedStep(step, fold));
  expect(again).toBe(first);
  expect(grown).toMatchObject({ checks: 3 });
});
