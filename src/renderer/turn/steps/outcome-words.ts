import { BROWSER_OUTCOME_METADATA } from '../../../contract/tool-names.ts';
import type { BrowserOutcome } from '../../../shared/browser-outcome.ts';
import type { ToolCallPart } from '../../thread-runtime/thread-message.ts';
import { type AnswerSign, type Headline, olderHeadline, workLines } from './marked-lines.ts';
import { stepOutput } from './step-output.ts';

/** Reads from the answer only what an outcome can't know: names and numbers. */
type Words = (answer: string) => Headline | null;

const says =
  (sign: AnswerSign, text: string): Words =>
  () => ({ sign, text });
const failed = (text: string) => says('failed', text);
const undone = (text: string) => says('undone', text);

/** In the answer's own line of that kind, and in these words where it has none. */
const line =
  (sign: AnswerSign, otherwise: string | null): Words =>
  (answer) => {
    const text = workLines(answer).first(sign) ?? otherwise;
    return text === null ? null : { sign, text };
  };

/** It comes after what was done, if anything was. */
const after =
  (sign: AnswerSign, text: string, alone = sign): Words =>
  (answer) => {
    const done = workLines(answer).first('done');
    return done ? { sign, text: `${done} · ${text}` } : { sign: alone, text };
  };

/** How each outcome is told; null leaves it to the tool's own words. */
const OUTCOMES: Readonly<Record<BrowserOutcome, Words>> = {
  done: () => null,
  acted: line('done', null),
  'moved-on': line('done', null),
  'went-back': says('done', 'вернулся на страницу назад'),

  'handed-over': (answer) => after('done', workLines(answer).handover ?? 'передано вам')(answer),
  'not-handed-over': after('failed', 'передать вам кнопку не вышло'),
  'left-to-person': after('person', 'отправить данные можете только вы'),
  'page-asks': after('person', 'страница ждёт вашего ответа', 'failed'),
  'person-decided': line('person', 'вы ответили'),
  'person-undecided': line('nothing', 'вы ещё не ответили'),
  'nothing-handed-over': undone('вам ничего не передано — ждать нечего'),
  'handover-gone': says('nothing', 'кнопка вас больше не ждёт: страница изменилась'),
  'taken-over': failed('прервано: вы взяли вкладку себе'),
  'turn-stopped': failed('вы остановили ход'),
  'consent-needed': failed('нужно ваше согласие на этот сайт'),
  'site-refused': after('person', 'работать на открывшемся сайте вы не разрешили'),

  'nowhere-back': undone('назад некуда — это первая страница вкладки'),
  'nowhere-forward': undone('вперёд некуда — это последняя страница вкладки'),
  'would-send-again': undone('не обновил страницу: форма отправилась бы ещё раз'),
  'nothing-filled': undone('не заполнил ни одного поля'),
  'fields-left': undone('не заполнил: поля подсвечены для вас'),
  'nothing-came': says('nothing', 'не дождался на странице'),
  'no-fields': undone('полей на странице нет'),
  'no-tables': undone('таблиц на странице нет'),

  'misworded-call': failed('ассистент ошибся в вызове — ничего не сделано'),
  'bad-address': failed('такой адрес не открыть: нужен адрес сайта'),
  'no-such-tab': failed('такой вкладки нет'),
  'no-such-table': failed('такой таблицы на странице нет'),
  'no-such-field': failed('такого поля на странице нет — ничего не заполнил'),
  'other-page': failed('открыта другая страница — ничего не сделано'),

  'broken-off': line('failed', 'не удалось довести до конца'),
  'site-left': after('failed', 'остановился: вкладка ушла на другой сайт'),
  'no-page': failed('нет открытой страницы'),
  'page-not-loaded': failed('страница не загрузилась'),
  'page-not-read': failed('страницу не удалось прочитать'),
  'page-silent': failed('страница не ответила: она ещё грузится или в ней ошибка'),
  'address-closed': failed('этот адрес браузер не открывает'),
  'no-picture': failed('снимок не сделан'),
  'tab-closed': failed('вкладка закрылась — ответа нет'),
  'tab-unloaded': failed('вкладка не загружена: откройте её в браузере'),
  'too-many-tabs': failed('открыто слишком много вкладок'),
  'not-recorded': failed('запись на диск не удалась — ничего не сделано'),
  'browser-unavailable': failed('браузер сейчас недоступен'),
};

const isOutcome = (value: unknown): value is BrowserOutcome =>
  typeof value === 'string' && Object.hasOwn(OUTCOMES, value);

/** What has come of a call. Null where its answer doesn't tell: it is of an older chat, or of a newer Orvanta. */
export function browserOutcome({ artifact }: Pick<ToolCallPart, 'artifact'>): BrowserOutcome | null {
  const outcome = artifact?.metadata?.[BROWSER_OUTCOME_METADATA];
  return isOutcome(outcome) ? outcome : null;
}

/** What a finished call says to the person; null where the tool's own words do. */
export function browserHeadline(part: Pick<ToolCallPart, 'artifact' | 'result'>): Headline | null {
  const outcome = browserOutcome(part);
  const answer = stepOutput(part.result);
  return outcome ? OUTCOMES[outcome](answer) : olderHeadline(answer);
}
