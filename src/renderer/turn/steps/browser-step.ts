import { asJsonObject } from '../../../contract/json-object.ts';
import { BROWSER_TAB_METADATA } from '../../../contract/tool-names.ts';
import type { BrowserTab } from '../../../shared/browser-thread.ts';
import { pluralRu, type RussianForms } from '../../../shared/plural-ru.ts';
import type { ToolCallPart } from '../../thread-runtime/thread-message.ts';
import { withoutPageMarks, withoutPageText } from './step-output.ts';
import { text } from './wording/phrases.ts';
import { hasBrowserLabel } from './wording/step-wording.ts';

/** Where a browser step acted. */
export interface BrowserPlace {
  readonly tabId: string | null;
  /** The host, without "www". */
  readonly site: string | null;
  /** Pictures of the page, as data addresses. */
  readonly images: readonly string[];
  readonly sign?: AnswerSign;
}

/** How an action on a page went, as the answer to it says. */
export type AnswerSign = 'done' | 'failed' | 'nothing' | 'person' | 'opened';

/** Where a call acted in the chat's browser; null for other calls. */
export function browserPlace({
  toolName,
  args,
  artifact,
}: Pick<ToolCallPart, 'toolName' | 'args' | 'artifact'>): BrowserPlace | null {
  if (!hasBrowserLabel(toolName)) return null;
  const tab = asJsonObject(artifact?.metadata?.[BROWSER_TAB_METADATA]);
  return {
    tabId: text(tab, 'id') ?? text(args, 'tabId'),
    site: siteOf(text(tab, 'url') ?? text(args, 'url')),
    images: artifact?.images ?? [],
  };
}

/** The host of a web page, without "www". */
export function siteOf(address: string | null): string | null {
  if (!address || !URL.canParse(address)) return null;
  const { protocol, hostname } = new URL(address);
  return protocol === 'http:' || protocol === 'https:' ? hostname.replace(/^www\./, '') : null;
}

type TabJump = { readonly kind: 'show'; readonly tabId: string } | { readonly kind: 'closed' };

/** Whether the tab that a step acted in can still be shown. */
export const tabJump = (tabId: string, openTabIds: readonly string[]): TabJump =>
  openTabIds.includes(tabId) ? { kind: 'show', tabId } : { kind: 'closed' };

/** What the agent waits for the person to do in the browser. */
export type BrowserHandover = BrowserTab['handover'];

const HANDOVER_LINES: Readonly<Record<NonNullable<BrowserHandover>, string>> = {
  save: 'Жду, пока вы проверите и сохраните',
};

/** How a running browser step is told while the browser waits for the person. */
export const handoverLineOf = (toolName: string, handover: BrowserHandover): string | null =>
  handover && hasBrowserLabel(toolName) ? HANDOVER_LINES[handover] : null;

export const isHandoverLine = (label: string) => Object.values(HANDOVER_LINES).includes(label);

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
/** How the browser tools name tabs, and elements of a page, to the model. */
const ELEMENT = /\s?(?<![\p{L}\p{N}_])(?:[lbfrtc]\d+|tab-[\da-z]+-\d+)(?![\p{L}\p{N}_])/gu;

/** What follows is for the model: which tool to call next. */
const ADVICE = /(?:;[^;—»]*)?\s+—\s+(?:свежий обзор:?|look|tabs)$/;

/** Whole sentences tell the model why nothing came of a call. */
const PROBLEMS: readonly (readonly [RegExp, string])[] = [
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

/** What a browser tool's answer says to the person; null when it says nothing that way. */
export function spiritHeadline(output: string): Headline | null {
  const own = withoutPageText(output);
  const problem = PROBLEMS.find(([pattern]) => pattern.test(own))?.[1];
  if (problem) return { sign: 'failed', text: problem };
  const lines = signedLines(output);
  // What the person has done since the last call comes first, as news.
  const [first, ...others] = lines[0]?.startsWith('👤') && lines[1]?.startsWith('✓') ? lines.slice(1) : lines;
  const failed = [first, ...others].find((line) => line?.startsWith('✗'));
  if (failed) return headlineOf(failed);
  const told = headlineOf(first);
  const handover = headlineOf(others.find((line) => line.startsWith('✓') && HANDED_OVER.test(line.slice(1).trim())));
  return told && handover ? { sign: 'done', text: `${told.text} · ${handover.text}` } : (handover ?? told);
}

/** The lines at the beginning that bear a sign. */
function signedLines(output: string): readonly string[] {
  const lines = withoutPageMarks(output)
    .split('\n')
    .map((line) => line.replace(DIRECTION_MARKS, '').trim().replace(BLOCK, ''))
    .filter((line) => line !== '');
  const end = lines.findIndex((line) => !signOf(line));
  return end < 0 ? lines : lines.slice(0, end);
}

const signOf = (line: string) => SIGNS.find(([mark]) => line.startsWith(mark));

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
    const count = rest.match(/(?:^|, )f\d+/g)?.length ?? 0;
    const left = /·\s+осталось\s+(\d+)/.exec(rest)?.[1];
    return `заполнено ${count} ${pluralRu(count, FIELDS)}${left ? ` · осталось ${left}` : ''}`;
  }
  return rest
    .replace(/^человек нажал(?=\s|$)/, 'вы нажали')
    .replace(/^человек отменил ввод(?=\s|$)/, 'вы отменили ввод')
    .replace(/^ход остановлен человеком(?=\s|$).*/, 'вы остановили ход')
    .replace('человек ещё не ответил', 'вы ещё не ответили')
    .replace('передачи человеку нет', 'передачи вам нет')
    .replace(ELEMENT, '')
    .replace(ADVICE, '')
    .trim();
}
