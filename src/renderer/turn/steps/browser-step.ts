import { asJsonObject } from '../../../contract/json-object.ts';
import { BROWSER_TAB_METADATA } from '../../../contract/tool-names.ts';
import type { BrowserTab } from '../../../shared/browser-thread.ts';
import { pluralRu, type RussianForms } from '../../../shared/plural-ru.ts';
import type { ToolCallPart } from '../../thread-runtime/thread-message.ts';
import { withoutPageMarks } from './step-output.ts';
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
/** How the browser tools name elements of a page to the model. */
const ELEMENT = /\s?(?<![\p{L}\p{N}_])[lbfrtc]\d+(?![\p{L}\p{N}_])/gu;

const TAKEN_OVER = /^The person took over tab-/;

/** What a browser tool's answer says to the person; null when it says nothing that way. */
export function spiritHeadline(output: string): Headline | null {
  if (TAKEN_OVER.test(output)) return { sign: 'failed', text: 'прервано: вы взяли вкладку себе' };
  const [first, ...others] = signedLines(output);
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
    .replace('человек ещё не ответил', 'вы ещё не ответили')
    .replace('передачи человеку нет', 'передачи вам нет')
    .replace(ELEMENT, '')
    .replace(/\s+—\s+свежий обзор:?$/, '')
    .trim();
}
