/*
 * Sums up a group of steps in one phrase. The steps are split into those that worked and those
 * that failed; the tallies and actions of the first become pieces, each a text with the number of
 * actions behind it, and the failed ones are only counted at the end. Pieces with a count of zero
 * are dropped before the phrase is joined, so the code that makes them needn't care about empty
 * ones.
 */
import { pluralRu, type RussianForms } from '../../../shared/plural-ru.ts';
import type { TurnStep } from '../steps/turn-step.ts';
import type { ActionKind } from '../steps/wording/action-kinds.ts';
import { isFailed } from '../steps/wording/step-wording.ts';
import type { StepTally } from '../steps/wording/tool-wording.ts';

/** Of more pieces than one over this, the rest are counted together. */
const SHOWN_PIECES = 3;

/**
 * In the accusative, as objects of the verbs in filePieces: 1 страницу, 2 страницы, 5 страниц.
 */
const NOUNS = {
  document: ['документ', 'документа', 'документов'],
  file: ['файл', 'файла', 'файлов'],
  page: ['страницу', 'страницы', 'страниц'],
} as const;
const SEARCHES: RussianForms = ['поиск', 'поиска', 'поисков'];
const REQUESTS: RussianForms = ['запрос', 'запроса', 'запросов'];
const SUBTASKS: RussianForms = ['подзадача', 'подзадачи', 'подзадач'];
const ACTIONS: RussianForms = ['действие', 'действия', 'действий'];
const TIMES: RussianForms = ['раз', 'раза', 'раз'];
/**
 * The verb follows the number as well: 2 действия не удались, but 5 действий не удалось.
 */
const FAILED: RussianForms = ['не удалось', 'не удались', 'не удалось'];

interface Piece {
  readonly text: string;
  /** How many actions it stands for. */
  readonly count: number;
}

/** A page that didn't let the agent act has answered all the same. */
export const hasFailed = ({ status, browser }: TurnStep) =>
  isFailed(status) || browser?.sign === 'failed' || browser?.sign === 'undone';

/** «прочитал 3 файла, изменил 1, 2 действия не удались»; empty when there is nothing to tell. */
export function turnSummary(steps: readonly TurnStep[]): string {
  // Steps with checks are left out of both counts, the worked and the failed.
  const told = steps.filter(({ kind, checks }) => kind === 'tool' && checks === undefined);
  // A step can be done and still have failed by its browser sign; it's then told only among the
  // failures.
  const done = told.filter((step) => step.status === 'done' && !hasFailed(step));
  const failed = told.filter(hasFailed).length;
  const phrase = capped(piecesOf(done), done.filter(({ tally, action }) => !tally && !action).length);
  return [phrase, failed > 0 ? `${countedActions(failed)} ${pluralRu(failed, FAILED)}` : ''].filter(Boolean).join(', ');
}

export function countedActions(count: number): string {
  return counted(count, ACTIONS);
}

function counted(count: number, forms: RussianForms): string {
  return `${count} ${pluralRu(count, forms)}`;
}

/**
 * Actions without a name are told only when no piece has one, or within the rest of a phrase that
 * is cut short.
 */
function capped(pieces: readonly Piece[], other: number): string {
  if (pieces.length === 0) return other > 0 ? countedActions(other) : '';
  if (pieces.length <= SHOWN_PIECES + 1) return pieces.map(({ text }) => text).join(', ');
  // Five pieces that count 3, 1, 2, 1 and 4, with 2 unnamed actions, show the first three and then
  // 1 + 4 + 2 = 7 more.
  const rest = total(pieces.slice(SHOWN_PIECES)) + other;
  return `${capped(pieces.slice(0, SHOWN_PIECES), 0)} и ещё ${countedActions(rest)}`;
}

function piecesOf(done: readonly TurnStep[]): Piece[] {
  const tallies = done.flatMap(({ tally }) => tally ?? []);
  // The same search made twice counts once, while requests to a connector below count each time.
  const searches = distinct(tallies.filter((tally) => tally.kind === 'search'));
  const connectors = tallies.flatMap((tally) => (tally.kind === 'connector' ? tally.connector : []));
  const subtasks = tallies.filter(({ kind }) => kind === 'subtask').length;
  const actions = done.flatMap(({ tally, action }) => (tally === null && action ? action : []));
  // A map keeps a repeated key where it first stood, so the kinds are told in the order they first
  // came up.
  const kinds = new Map(actions.map((action) => [action.key, action]));
  return [
    ...filePieces(tallies),
    { text: `${counted(searches, SEARCHES)} в интернете`, count: searches },
    ...[...new Set(connectors)].map((connector) => {
      const count = connectors.filter((other) => other === connector).length;
      return { text: `${connector} — ${counted(count, REQUESTS)}`, count };
    }),
    { text: counted(subtasks, SUBTASKS), count: subtasks },
    ...[...kinds.values()].map((kind) => {
      const count = actions.filter(({ key }) => key === kind.key).length;
      return { text: actionPhrase(kind, count), count };
    }),
  ].filter(({ count }) => count > 0);
}

function filePieces(tallies: readonly StepTally[]): Piece[] {
  const read = countNouns(tallies.filter((tally) => tally.kind === 'read'));
  const made = tallies.filter((tally) => tally.kind === 'made');
  // A file made in these steps isn't told as changed too. One without a path can't be matched, so
  // it stays among the changed.
  const isMade = (path: string | null) => path !== null && made.some(({ object }) => object === path);
  const edited = tallies.filter((tally) => tally.kind === 'changed');
  const changed = countNouns(edited.filter(({ object }) => !isMade(object)));
  // When both lists hold one and the same noun, the second leaves it out: «прочитал 3 файла,
  // изменил 1».
  const named = read.length === 1 && changed.length === 1 && read[0]?.noun === changed[0]?.noun;
  return [
    { text: `прочитал ${listed(read.map(({ text }) => text))}`, count: total(read) },
    { text: `изменил ${named ? total(changed) : listed(changed.map(({ text }) => text))}`, count: total(changed) },
    { text: `создал ${counted(distinct(made), NOUNS.file)}`, count: distinct(made) },
  ];
}

type FileTally = Extract<StepTally, { noun: unknown }>;

function countNouns(tallies: readonly FileTally[]) {
  // This order, not that of the steps, is the order in the phrase. A thing is counted once within
  // each noun.
  return (['document', 'file', 'page'] as const)
    .map((noun) => ({ noun, count: distinct(tallies.filter((tally) => tally.noun === noun)) }))
    .filter(({ count }) => count > 0)
    .map(({ noun, count }) => ({ noun, count, text: counted(count, NOUNS[noun]) }));
}

/** One thing counts once, however often it was used; each unnamed one is another. */
function distinct(tallies: readonly { readonly object: string | null }[]): number {
  // A new symbol equals no other, so two uses of «a» and two unnamed things make 3.
  return new Set(tallies.map(({ object }) => object ?? Symbol('unnamed'))).size;
}

function total(counts: readonly { readonly count: number }[]): number {
  return counts.reduce((sum, { count }) => sum + count, 0);
}

function listed(items: readonly string[]): string {
  // Three items read «a, b и c», one stands as it is, and none give an empty string.
  return items.length < 2 ? items.join('') : `${items.slice(0, -1).join(', ')} и ${items.at(-1)}`;
}

function actionPhrase({ verb, one, many, repeats }: ActionKind, count: number): string {
  // A repeated action is told by its plural if it has one, otherwise by the times it was done, as
  // in «посмотрел ссылки 2 раза». With neither, it reads the same as a single one.
  const words =
    count > 1 && many ? [verb, counted(count, many)] : [verb, one, count > 1 && repeats ? counted(count, TIMES) : ''];
  return words.filter(Boolean).join(' ');
}
