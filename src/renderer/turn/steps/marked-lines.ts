import { pluralRu, type RussianForms } from '../../../shared/plural-ru.ts';
import { withoutPageMarks, withoutPageText } from './step-output.ts';

/** How a call of a browser tool went. "undone": what was asked for didn't come about, though nothing went wrong. */
export type AnswerSign = 'done' | 'failed' | 'nothing' | 'undone' | 'person' | 'opened';

export interface Headline {
  readonly sign: AnswerSign;
  readonly text: string;
}

const SIGNS: readonly (readonly [mark: string, sign: AnswerSign])[] = [
  ['✓', 'done'],
  ['✗', 'failed'],
  ['∅', 'nothing'],
  ['👤', 'person'],
  ['→', 'opened'],
];

const FIELDS: RussianForms = ['поле', 'поля', 'полей'];

const DIRECTION_MARKS = /[\u202A-\u202E\u2066-\u2069]/g;
/** «блок 2 · 1,5 с · »: which part of a longer plan it was, and how long it took. */
const BLOCK = /^блок\s+\d+\s+·\s+[\d.,]+\s*с\s+·\s+/;
const HANDED_OVER = /^передано человеку:\s*(?:[a-z]\d+\s+)?(«[^»]*»)?/;
const FILLED = /^f\d+\b/;

/** Whole sentences told the model why nothing came of a call. Answers of today bring an outcome. */
const OLD_PROBLEMS: readonly (readonly [RegExp, string])[] = [
  [/^The person took over (?:tab-|the new tab)/m, 'прервано: вы взяли вкладку себе'],
  [/^The page in \S+ did not load/m, 'страница не загрузилась'],
  [/^The address in \S+ is closed/m, 'этот адрес браузер не открывает'],
  [/^The tab \S+ is not loaded/m, 'вкладка не загружена'],
  [/^(?:The tab \S+ is empty|No browser tabs are open|There is no tab )/m, 'нет открытой страницы'],
  [/^The browser (?:is unavailable|cannot be read)/m, 'браузер сейчас недоступен'],
  [/^The (?:page|PDF document) in \S+ (?:could|was) not (?:be )?read/m, 'страницу не удалось прочитать'],
  [/^(?:No screenshot of \S+ was|The screenshot of \S+ could not be) taken/m, 'снимок не сделан'],
  [/^This chat already has \d+ tabs/m, 'открыто слишком много вкладок'],
  [/^⚠ на странице открыто системное окно/m, 'страница ждёт вашего ответа'],
];

/** What the answer of a chat from before the outcomes says to the person; null when it says nothing that way. */
export function olderHeadline(output: string): Headline | null {
  const own = withoutPageText(output);
  const problem = OLD_PROBLEMS.find(([pattern]) => pattern.test(own))?.[1];
  if (problem) return { sign: 'failed', text: problem };
  const lines = linesOf(output);
  const end = lines.findIndex((line) => !signOf(line));
  const signed = end < 0 ? lines : lines.slice(0, end);
  // What the person has done since the last call comes first, as news.
  const [first, ...others] = signed[0]?.startsWith('👤') && signed[1]?.startsWith('✓') ? signed.slice(1) : signed;
  const failed = [first, ...others].find((line) => line?.startsWith('✗'));
  if (failed) return headlineOf(failed);
  const told = headlineOf(first);
  const handover = headlineOf(others.find(isHandover));
  return told && handover ? { sign: 'done', text: `${told.text} · ${handover.text}` } : (handover ?? told);
}

/** From there on the answer tells the page, in the words of its site. */
const PAGE_BEGINS = /^(?:→|—$)/;

/** What an answer says of the work itself: the first line of each kind, in words for the person. */
export function workLines(output: string) {
  const lines = linesOf(output);
  const end = lines.findIndex((line) => PAGE_BEGINS.test(line));
  const own = end < 0 ? lines : lines.slice(0, end);
  const first = (sign: AnswerSign) => headlineOf(own.find((line) => signOf(line) === sign && !isHandover(line)))?.text;
  return { first, handover: headlineOf(own.find(isHandover))?.text };
}

const linesOf = (output: string): readonly string[] =>
  withoutPageMarks(output)
    .split('\n')
    .map((line) => line.replace(DIRECTION_MARKS, '').trim().replace(BLOCK, ''))
    .filter((line) => line !== '');

const signedBy = (line: string) => SIGNS.find(([mark]) => line.startsWith(mark));
const signOf = (line: string) => signedBy(line)?.[1];

const isHandover = (line: string) => line.startsWith('✓') && HANDED_OVER.test(line.slice(1).trim());

function headlineOf(line = ''): Headline | null {
  const [mark, sign] = signedBy(line) ?? [];
  const rest = mark && line.slice(mark.length).trim();
  if (!sign || !rest) return null;
  return { sign, text: humanText(sign, rest) };
}

/** What the lines say to the model, and what they say to the person. The last ones name its tools, and their numbers. */
const FOR_PERSON: readonly (readonly [RegExp | string, string])[] = [
  [/^человек нажал(?=\s|$)/, 'вы нажали'],
  [/^человек отменил ввод(?=\s|$)/, 'вы отменили ввод'],
  [/^ход остановлен человеком(?=\s|$).*/, 'вы остановили ход'],
  [/^за \d+ с: человек ещё не ответил — плашка у (.+) ждёт$/, 'вы ещё не ответили: ждёт кнопка $1'],
  ['человек ещё не ответил', 'вы ещё не ответили'],
  ['передачи человеку нет', 'вам ничего не передано'],
  ['может только человек; передать её человеку не вышло', 'можете только вы'],
  [/номера \S+ нет на этой странице/, 'этого элемента на странице нет'],
  [/\S+ устарел: элемент/, 'элемент'],
  [/,? спроси человека$/, ''],
  [/ \(до вызова watch;.*\)$/, ''],
  [/(?: →)?\s?(?<![\p{L}\p{N}_])(?:[lbfrtc]\d+|tab-[\da-z]+-\d+)(?![\p{L}\p{N}_])/gu, ''],
  [/(?:;[^;—»]*)?\s+—\s+(?:свежий обзор:?|look|tabs)$/, ''],
];

function humanText(sign: AnswerSign, rest: string): string {
  if (sign === 'opened') return rest.split(' · ', 1)[0]?.trim() || rest;
  const handedOver = sign === 'done' && HANDED_OVER.exec(rest);
  if (handedOver) return handedOver[1] ? `передано вам: ${handedOver[1]}` : 'передано вам';
  if (sign === 'done' && FILLED.test(rest)) {
    const count = rest.match(/(?:^|, )f\d+/g)?.length ?? 0;
    const left = /·\s+осталось\s+(\d+)/.exec(rest)?.[1];
    return `заполнено ${count} ${pluralRu(count, FIELDS)}${left ? ` · осталось ${left}` : ''}`;
  }
  return FOR_PERSON.reduce((text, [told, ours]) => text.replace(told, ours), rest).trim();
}
