/*
 * Writes a dashboard spec over a sales dataset and steers it through refusals until it is saved or
 * given up. Both exported generators hand a spec writer to one shared step, which yields a single
 * call or a closing text per turn. What to do next is read from the turn alone: the number of
 * earlier answers gives the attempt, and the wording of the last one decides between reporting,
 * reading a card and calling again.
 */
import type { JsonObject } from '../../../src/contract/json-object.ts';
import { SHOW_ARTIFACT } from '../../../src/contract/tool-names.ts';
import { SPEC_ATTEMPTS_SPENT } from '../../../src/dashboard-spec/refusal-phrases.ts';
import { salesSlices } from '../dashboards/sales-slices.ts';
import type { DatasetName } from '../dashboards/stored-datasets.ts';
import { type Piece, say } from './piece.ts';
import { tellResults } from './practice-answer.ts';
import { receiptIn, type Turn } from './read-turn.ts';

/** Of a table of sales: the sum, and how it came about by month. */
function salesByMonth({ id, version }: DatasetName) {
  return {
    version: 2,
    title: 'Продажи по месяцам',
    datasets: [{ id, version, title: 'Продажи' }],
    slices: salesSlices(id),
    blocks: [
      { id: 'total', kind: 'number', title: 'Выручка за всё время', value: 'total.revenue' },
      chart('months', 'line', 'Выручка по месяцам', 'by_month', { x: 'month', y: 'revenue' }),
    ] as readonly object[],
  };
}
type Spec = ReturnType<typeof salesByMonth>;

const chart = (id: string, type: string, title: string, slice: string, enc: object) => ({
  id,
  kind: 'chart',
  chart: { type, title, slice, enc },
});

/** With another block at its end. */
const withBlock = (spec: Spec, block: object): Spec => ({ ...spec, blocks: [...spec.blocks, block] });

/** A bracket is missing, a line breaks within a text, and the end hasn't come. */
function damaged(spec: Spec): string {
  const told = withBlock(spec, { id: 'source', kind: 'note', text: 'Выручка — до скидок.\nВозвраты вычтены.' });
  const whole = JSON.stringify(withBlock(told, { id: 'lost', kind: 'note', text: 'Этого блока никто не увидит' }));
  // Only the first match of each pattern is replaced, so one bracket goes and one escaped line
  // break becomes a raw one. The cut of 20 characters reaches past the closing syntax into the
  // text of the last note, which is left unfinished while the note before it stays whole.
  return whole.replace('}]}', '}}').replace('\\n', '\n').slice(0, -20);
}

/** Guesses at columns that there aren't. */
const MISSING_COLUMNS = ['Прибыль', 'Маржа', 'Наценка'];

/** What the model writes, by what the person has said of the dashboard and how often it has tried. */
const KINDS: readonly (readonly [said: RegExp, write: (spec: Spec, attempt: number) => unknown])[] = [
  [/^\P{L}*бит/iu, damaged],
  [
    /^\P{L}*с карточк/iu,
    (spec) =>
      withBlock(spec, chart('shares', 'donut', 'Доли регионов', 'by_region', { x: 'region', value: 'revenue' })),
  ],
  [
    /^\P{L}*с ошибк/iu,
    (spec, attempt) => {
      // The attempt counts from 0, so three calls name three different columns and a fourth would
      // begin again with the first.
      const column = MISSING_COLUMNS[attempt % MISSING_COLUMNS.length];
      const measures = spec.slices.total.measures.map((measure) => ({ ...measure, column }));
      const total = { ...spec.slices.total, measures };
      return { ...spec, title: 'Прибыль по месяцам', slices: { ...spec.slices, total } };
    },
  ],
];

export function* makeDashboard(said: string, turn: Turn): Iterable<Piece> {
  const write = KINDS.find(([kind]) => kind.test(said))?.[1] ?? ((spec: Spec) => spec);
  yield* showUntilSaved(turn, (spec, attempt) => ({ spec: write(spec, attempt) }));
}

/** Changes the last dashboard of the chat, if it has one. */
export function* addRegions(turn: Turn): Iterable<Piece> {
  const regions = chart('regions', 'bar', 'Выручка по регионам', 'by_region', { x: 'region', y: 'revenue' });
  const { lastDashboard: artifactId } = turn;
  // The spec is built anew, not read from the saved dashboard, so the call carries all three
  // blocks. Without an earlier dashboard the id is left out.
  yield* showUntilSaved(turn, (spec) => ({ ...(artifactId && { artifactId }), spec: withBlock(spec, regions) }));
}

const MOST_CALLS = 5;
/**
 * The path is matched up to the comma and the words after it, so it may hold spaces, as in
 * "/skills of Anna/dashboard".
 */
const CARD_TO_READ = /\bRead (.+?), then call show_artifact again/;

/** Does what a refusal asks for, and calls again. */
function* showUntilSaved(turn: Turn, argsOf: (spec: Spec, attempt: number) => object): Iterable<Piece> {
  const { offeredTools, results, dataset } = turn;
  if (!offeredTools.has(SHOW_ARTIFACT)) return yield* say(`В этом чате нет инструмента \`${SHOW_ARTIFACT}\`.`);
  if (!dataset) return yield* say('Дашборд строить не из чего: у вас нет ни одной таблицы с продажами.');
  // Counts only answers to show_artifact, so reading a card does not use up an attempt.
  const attempt = results.filter(({ tool }) => tool === SHOW_ARTIFACT).length;
  const last = results.at(-1);
  // After a card was read the last result is not from show_artifact; the answer is then null and
  // the code falls through to calling again.
  const answer = last?.tool === SHOW_ARTIFACT ? last.text : null;
  if (answer !== null && last) {
    const receipt = receiptIn(answer);
    if (receipt) return yield* say(tellSaved(receipt));
    if (answer.includes(SPEC_ATTEMPTS_SPENT)) return yield* say('Построить дашборд в этот раз не получилось.');
    const filePath = CARD_TO_READ.exec(answer)?.[1];
    if (filePath) return yield { call: { tool: 'read', args: JSON.stringify({ filePath }) } };
    // A text with "Do not call show_artifact again" holds the invitation too, so the ban is looked
    // for separately.
    const mayRepeat = /\bcall show_artifact again\b/i.test(answer) && !/\bdo not call\b/i.test(answer);
    if (!mayRepeat || attempt >= MOST_CALLS) return yield* say(tellResults([last]));
  }
  yield { call: { tool: SHOW_ARTIFACT, args: JSON.stringify(argsOf(salesByMonth(dataset), attempt)) } };
}

function tellSaved({ title, repaired, notes }: JsonObject): string {
  // Either field may be missing or not a list, and then adds no remarks.
  const remarks = [repaired, notes].flatMap((list) => (Array.isArray(list) ? list : []));
  const ready = `Готово: дашборд «${title}».`;
  return remarks.length > 0 ? `${ready}\n\nСервер заметил:\n\n${remarks.map((one) => `- ${one}`).join('\n')}` : ready;
}
