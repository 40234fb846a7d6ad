/*
 * Checks which charts of a dashboard are held back until the model knows the card of their type,
 * and how a card is found on disk. Small builders make up chat histories, and one helper runs a
 * table of named histories through the gate and returns the names of those that were refused. The
 * first test expects no name back, the second expects every one, so a failure shows which case
 * went wrong.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { JsonObject } from '../../../contract/json-object.ts';
import type { EngineMessage } from '../../../shared/engine-session.ts';
import { temporaryFolder } from '../../engine/test-engine.ts';
import { chartsOf, chartsWithoutCard, provisionedChartCards } from './chart-cards.ts';

const CARD = '/skills/charts/line.md';
/**
 * The slice's own name says nothing to the passport. It leads to dataset 'own', whose title holds
 * agg.sales.by_month, and that becomes the key agg_sales_by_month under which hints are kept. The
 * text block is there to be passed over.
 */
const SPEC = {
  datasets: [{ id: 'own', origin: 'passport', title: 'Продажи (agg.sales.by_month)' }],
  slices: { 'Продажи по месяцам': { dataset: 'own' } },
  blocks: [{ id: 'b1', kind: 'chart', chart: { type: 'line', slice: 'Продажи по месяцам' } }, { kind: 'text' }],
};

const message = (info: JsonObject, ...parts: JsonObject[]): EngineMessage => ({ info, parts });
const person = (part: JsonObject) => message({ role: 'user' }, part);
/**
 * The tool's name doubles as the message id, so a case can point at the read call as 'read'. The
 * state is spread last, which lets a case replace the completed status.
 */
const call = (tool: string, state: JsonObject) =>
  message({ id: tool, role: 'assistant' }, { type: 'tool', tool, state: { status: 'completed', ...state } });
const read = (filePath: string, more = {}) => call('read', { input: { filePath }, output: '…', ...more });
/**
 * The Windows line ends leave a carriage return on the heading once the text is split, so the
 * heading is found only if it is trimmed.
 */
const hint = (line: string, heading = '# Chart hints') => `# Passport\r\n${heading}\r\n${line}\n`;
/**
 * The comma after 'line' matters: a type counts only when a comma or semicolon follows it.
 */
const HINT = hint('- agg.sales.by_month: line, bar; by month');
/**
 * A request and the summary that answers it, tied by parentID. The summary hides earlier messages
 * only if the outcome has a finish and no error.
 */
const compaction = (outcome: JsonObject, part = {}) => [
  message({ id: 'request', role: 'user' }, { type: 'compaction', ...part }),
  message({ role: 'assistant', parentID: 'request', summary: true, ...outcome }),
];
const shown = (artifactId: string, spec: unknown) =>
  call('show_artifact', { input: { spec }, metadata: { artifact: { artifactId, version: 1, title: 'Продажи' } } });

interface Case {
  readonly history: readonly EngineMessage[];
  readonly platform?: NodeJS.Platform;
  readonly artifactId?: string;
  readonly slice?: string;
}

/**
 * Names the cases in which the chart was held back.
 */
const refused = (cases: Readonly<Record<string, Case>>) =>
  Object.entries(cases).flatMap(([name, { history, slice, ...more }]) => {
    const charts = chartsOf(SPEC).map((chart) => ({ ...chart, card: CARD, slice: slice ?? chart.slice }));
    // A case's own platform and artifactId come after the default and so win over it.
    const left = chartsWithoutCard({ spec: SPEC, charts, history, platform: 'linux', ...more });
    return left.length > 0 ? [name] : [];
  });

// One ground is enough in each case. A failed or unfinished summary hides nothing, and
// tail_start_id 'read' moves the start of what is still seen back to the read call.
test('a chart may be drawn once the model knows its card, its data suggest it, or the dashboard had one before', () => {
  expect(
    refused({
      'card read': { history: [read(CARD)] },
      'card read where case and slashes make no difference': {
        history: [read('\\SKILLS\\charts\\line.md')],
        platform: 'win32',
      },
      'card read, and kept beside the summary': {
        history: [read(CARD), ...compaction({ finish: 'stop' }, { tail_start_id: 'read' })],
      },
      'card read before a summary that failed': { history: [read(CARD), ...compaction({ finish: 'stop', error: {} })] },
      'card read before a summary that is being written': { history: [read(CARD), ...compaction({})] },
      'passport read by a tool': { history: [call('files_read', { output: HINT })] },
      'passport read, whose name for the slice is used': {
        history: [call('files_read', { output: HINT })],
        slice: 'agg_sales_by_month',
      },
      'passport attached': {
        history: [
          person({
            type: 'file',
            mime: 'text/markdown',
            url: `data:text/markdown;base64,${Buffer.from(HINT).toString('base64')}`,
          }),
        ],
      },
      'passport given by the application': { history: [person({ type: 'text', synthetic: true, text: HINT })] },
      'earlier version': { history: [shown('d1', JSON.stringify(SPEC))], artifactId: 'd1' },
    }),
  ).toEqual([]);
});

test('nothing else lets a chart through', () => {
  // Each history comes close to a valid ground and misses it by one thing. In the last one the
  // same chart was shown before, but without an artifactId no earlier dashboard is searched.
  const cases = {
    'empty chat': { history: [] },
    'another card': { history: [read('/skills/charts/bar.md')] },
    'case differs where it counts': { history: [read(CARD.toUpperCase())] },
    'card that could not be read': { history: [read(CARD, { status: 'error' })] },
    'card no longer shown to the model': { history: [read(CARD, { time: { compacted: 1 } })] },
    'card read before a summary': { history: [read(CARD), ...compaction({ finish: 'stop' })] },
    'second type of a hint': { history: [call('files_read', { output: hint('- agg.sales.by_month: bar, line') })] },
    'hint that breaks off': { history: [call('files_read', { output: hint('- agg.sales.by_month: line') })] },
    'hint for other data': { history: [call('files_read', { output: hint('- agg.costs: line,') })] },
    'hint under another heading': {
      history: [call('files_read', { output: hint('- agg.sales.by_month: line,', '# Notes') })],
    },
    'hint typed by the person': { history: [person({ type: 'text', text: HINT })] },
    'another dashboard': { history: [shown('d1', SPEC)], artifactId: 'd2' },
    'new dashboard': { history: [shown('d1', SPEC)] },
  };
  expect(refused(cases)).toEqual(Object.keys(cases));
});

test('a chart type has a card if it is known and its file is there', () => {
  const skills = temporaryFolder();
  const cards = join(skills, 'dashboard/references/catalog/charts');
  mkdirSync(cards, { recursive: true });
  // 'secret' has a file but is not a known type, and 'bar' is known but has no file, so each
  // condition is seen to fail alone.
  for (const type of ['line', 'secret']) writeFileSync(join(cards, `${type}.md`), '');
  const cardOf = provisionedChartCards(skills, ['line', 'bar']);
  expect(['line', 'bar', 'secret'].map(cardOf)).toEqual([join(cards, 'line.md'), null, null]);
});
