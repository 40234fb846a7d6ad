/*
 * Turns a browser tool's answer into one short line for the person, with the sign that goes with
 * it. Only the signed lines at the start count: they are stripped of marks, one or two of them are
 * chosen, and their wording is changed from what the model reads to what the person reads. A
 * failure outranks whatever else was told.
 */
import { pluralRu, type RussianForms } from '../../../shared/plural-ru.ts';
import { withoutPageMarks } from './page-marks.ts';
import type { AnswerSign } from './turn-step.ts';

const SIGNS: readonly (readonly [mark: string, sign: AnswerSign])[] = [
  ['✓', 'done'],
  ['✗', 'failed'],
  ['∅', 'nothing'],
  ['👤', 'person'],
  ['→', 'opened'],
];

const FIELDS: RussianForms = ['поле', 'поля', 'полей'];

/**
 * Invisible direction controls go before the trim and the sign check; one in front of a sign would
 * make startsWith miss it and end the signed lines early.
 */
const DIRECTION_MARKS = /[\u202A-\u202E\u2066-\u2069]/g;
/** «блок 2 · 1,5 с · »: which part of a longer plan it was, and how long it took. */
const BLOCK = /^блок\s+\d+\s+·\s+[\d.,]+\s*с\s+·\s+/;
/**
 * Skips an element name such as "b12"; group 1 is the quoted label with its quotes, undefined when
 * there is none.
 */
const HANDED_OVER = /^передано человеку:\s*(?:[a-z]\d+\s+)?(«[^»]*»)?/;
const FILLED = /^f\d+\b/;
/** How the browser tools name elements of a page to the model. */
const ELEMENT = /\s?(?<![\p{L}\p{N}_])[lbfrtc]\d+(?![\p{L}\p{N}_])/gu;

export interface Headline {
  readonly sign: AnswerSign;
  readonly text: string;
}

/** What a browser tool's answer says to the person; null when it says nothing that way. */
export function spiritHeadline(output: string): Headline | null {
  const [first, ...others] = signedLines(output);
  const failed = [first, ...others].find((line) => line?.startsWith('✗'));
  if (failed) return headlineOf(failed);
  const told = headlineOf(first);
  // The first line is told anyway, so a handover is sought only after it. «→ Вход · x» followed by
  // «✓ передано человеку: b3 «Войти»» gives «Вход · передано вам: «Войти»», signed as done.
  const handover = headlineOf(others.find((line) => line.startsWith('✓') && HANDED_OVER.test(line.slice(1).trim())));
  return told && handover ? { sign: 'done', text: `${told.text} · ${handover.text}` } : (handover ?? told);
}

const signOf = (line: string) => SIGNS.find(([mark]) => line.startsWith(mark));

/** The lines at the beginning that bear a sign. */
function signedLines(output: string): readonly string[] {
  const lines = withoutPageMarks(output)
    .split('\n')
    .map((line) => line.replace(DIRECTION_MARKS, '').trim().replace(BLOCK, ''))
    .filter((line) => line !== '');
  // -1 means that no line lacks a sign, so all are kept.
  const end = lines.findIndex((line) => !signOf(line));
  return end < 0 ? lines : lines.slice(0, end);
}

function headlineOf(line = ''): Headline | null {
  const [mark, sign] = signOf(line) ?? [];
  const rest = mark && line.slice(mark.length).trim();
  if (!sign || !rest) return null;
  return { sign, text: humanText(sign, rest) };
}

function humanText(sign: AnswerSign, rest: string): string {
  if (sign === 'opened') return rest.split(' · ', 1)[0]?.trim() || rest;
  const handedOver = sign === 'done' && HANDED_OVER.exec(rest);
  if (handedOver) return handedOver[1] ? `передано вам: ${handedOver[1]}` : 'передано вам';
  if (sign === 'done' && FILLED.test(rest)) {
    // Counts names at the start or after a comma: "f1 «Имя», f2 «Почта» · осталось 3" has 2 and
    // gives «заполнено 2 поля · осталось 3».
    const count = rest.match(/(?:^|, )f\d+/g)?.length ?? 0;
    const left = /·\s+осталось\s+(\d+)/.exec(rest)?.[1];
    return `заполнено ${count} ${pluralRu(count, FIELDS)}${left ? ` · осталось ${left}` : ''}`;
  }
  return rest
    .replace(/^человек нажал(?=\s|$)/, 'вы нажали')
    .replace(/^человек отменил ввод(?=\s|$)/, 'вы отменили ввод')
    .replace('человек ещё не ответил', 'вы ещё не ответили')
    .replace('передачи человеку нет', 'передачи вам нет')
    .replace(ELEMENT, '')
    .replace(/\s+—\s+свежий обзор:?$/, '')
    .trim();
}
