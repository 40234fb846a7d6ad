/*
 * Feeds failureReason with the refusals that other modules really produce and compares the Russian
 * reason the person gets. The texts come from their writers' own functions and constants where
 * possible, so rewording one there breaks a row here if the patterns no longer fit. Some rows also
 * hold the order of the patterns, as their texts fit more than one.
 */
import { expect, test } from 'vitest';
import { forbiddenByRule, refusedByPerson } from '../../../../stand-ins/engine/permissions/permission-desk.ts';
import { NO_ANSWER } from '../../../engine-plugin/calls/ask-application.ts';
import { uploadDeclined } from '../../../engine-plugin/calls/library-calls.ts';
import { SPEC_TOO_LARGE } from '../../../engine-plugin/tools/dashboard-tool.ts';
import { modelRefusal } from '../../../main/dashboards/artifact-models.ts';
import { writeRefused } from '../../../main/dashboards/artifact-refusals.ts';
import { jsonAnswer, refusalAnswer } from '../../../main/office/hub/tool-answer.ts';
import * as cell from '../../../main/tools/kernel/run-python.ts';
import { unreadFile } from '../../../main/tools/library/attach-file.ts';
import { READ_NOT_RECORDED } from '../../../main/tools/library/chat-library.ts';
import { answerOf } from '../../../main/tools/library/document-map-tools.ts';
import { TEMPORARY } from '../../../main/tools/library/library-handler.ts';
import { REFUSAL_REASONS } from '../../../shared/refusal-reasons.ts';
import {
  agentSiteRefusal,
  CONNECTOR_BLOCKED_REFUSAL,
  HIDDEN_SCRIPT_REFUSAL,
  inputRefusal,
  LIBRARY_FILE_OTHER,
  outboundRefusal,
} from '../../wording/agent-refusals.ts';
import { failureReason } from './failure-reason.ts';

/**
 * Expected when the rules stopped a call and nothing narrower is known: for a refusal with
 * unfamiliar feedback and for a call that a rule forbids.
 */
const FORBIDDEN = 'Сюда ассистенту нельзя ни в каком режиме';
/**
 * Shared by the refusals that put the person's own answer into words and by the one that comes
 * with no feedback.
 */
const DECLINED = 'Вы запретили';
/**
 * Two different refusals of the kernel, unavailable and not allowed, are told alike.
 */
const NO_SANDBOX = 'Песочница на сервере недоступна';
/**
 * Both rows are given the reason 'timeout', yet the person must read that the document failed, not
 * «Не дождался ответа»; the pattern for documents therefore has to stay ahead of the one for
 * timeouts.
 */
const UNREADABLE = 'Документ не удалось прочитать';
/**
 * Cells, documents and dashboards word this differently but share one reason. The row about
 * orvanta_word also says that the server could not be reached, but it expects the outcome to be
 * called unknown, because its advice to check is matched earlier.
 */
const UNREACHABLE = 'Сервер недоступен';
/**
 * The last resort. «Ошибка 17:\nстек.» starts with a Russian capital and ends with a full stop,
 * but its line break keeps it from being shown as a sentence meant for the person.
 */
const OTHER = 'Инструмент вернул ошибку';

/**
 * Takes the text of the first content item, as the model would read it. The rolled_back row
 * carries the error 'not found' as well, so it fails if the pattern for missing files is ever
 * tried before the one for the status.
 */
const ofProgram = ({ content: [item] }: ReturnType<typeof jsonAnswer>) => (item?.type === 'text' ? item.text : '');
/**
 * An answer without an error becomes an empty text, which is told as the general reason, so the
 * row fails with a readable difference instead of throwing.
 */
const refusalOf = (answer: object) => ('error' in answer ? String(answer.error) : '');

// In the words of those who write them: whoever changes a sentence sees here what the person reads then.
test.each([
  [
    refusedByPerson(REFUSAL_REASONS.launchPoint),
    'Файлы, которые запускаются сами, ассистенту менять нельзя ни в каком режиме',
  ],
  [refusedByPerson('something else'), FORBIDDEN],
  ...[
    ...[LIBRARY_FILE_OTHER, CONNECTOR_BLOCKED_REFUSAL, HIDDEN_SCRIPT_REFUSAL, agentSiteRefusal(null)],
    ...[inputRefusal('crm.example'), outboundRefusal('websearch', null)],
  ].map((answer): [string, string] => [refusedByPerson(answer), DECLINED]),
  [refusedByPerson(), DECLINED],
  [forbiddenByRule('edit', ['a.txt']), FORBIDDEN],
  [uploadDeclined('a.pdf'), 'Вы запретили — файл остался на компьютере'],
  [NO_ANSWER, 'Программа не ответила: неизвестно, выполнено ли действие'],
  [
    'The server of orvanta_word could not be reached: fetch failed. Before you repeat an action, check whether it happened.',
    'Неизвестно, выполнено ли действие',
  ],

  [ofProgram(jsonAnswer({ status: 'rolled_back', error: 'not found' })), 'Правка не применилась, документ не изменён'],
  [ofProgram(jsonAnswer({ status: 'rollback_failed' })), 'Правка применилась не полностью'],
  [ofProgram(refusalAnswer('editor_modal', '')), 'Программа ждёт вас: закройте в ней открытое окно или закончите ввод'],

  [cell.REFUSALS.unreachable, UNREACHABLE],
  [cell.REFUSALS.lost, 'Связь с сервером прервалась: неизвестно, выполнен ли расчёт'],
  [cell.REFUSALS.kernel_unavailable, NO_SANDBOX],
  [cell.REFUSALS.kernel_not_allowed, NO_SANDBOX],
  [cell.REFUSALS.kernel_busy, 'В этом чате ещё идёт другой расчёт'],
  [
    cell.REFUSALS.kernel_quota,
    'Песочницу заняли другие ваши чаты, она освободится сама примерно через 15 минут без расчётов в них',
  ],
  [cell.REFUSALS.cpu_quota, 'Время расчётов на сегодня закончилось'],
  [cell.STILL_RUNNING, 'Расчёт ещё идёт на сервере, но ждать его дальше нельзя'],
  [cell.TEMPORARY, 'Временный чат ничего не считает на сервере'],

  [refusalOf(answerOf({ state: 'unavailable' })), 'Сервер сейчас не читает документы'],
  [refusalOf(answerOf({ state: 'unreachable' })), UNREACHABLE],
  [refusalOf(answerOf({ state: 'failed', reason: 'timeout' })), UNREADABLE],
  [unreadFile('a.pdf', 'timeout'), UNREADABLE],
  [READ_NOT_RECORDED.error, 'Запись на диск не удалась — файл не прочитан'],
  [TEMPORARY, 'Временный чат не пользуется «Файлами»'],

  [SPEC_TOO_LARGE, 'Данных слишком много для дашборда'],
  [refusalOf(writeRefused({ kind: 'unreachable' })), UNREACHABLE],
  [refusalOf(writeRefused({ kind: 'signed_out' })), 'Нужно войти заново — дашборд не показан'],
  [refusalOf(writeRefused({ kind: 'server_failed' })), 'Сбой на сервере — дашборд не показан'],
  [refusalOf(writeRefused({ kind: 'unclear' })), 'Ответ сервера не прочитан: неизвестно, сохранён ли дашборд'],
  [
    refusalOf(writeRefused({ kind: 'refused', code: 'payload_too_large', errors: [] })),
    'Данных слишком много для дашборда',
  ],
  [
    modelRefusal('old', [{ id: 'new', name: 'Новую' }], ['new']),
    'Эта модель плохо строит дашборды. Переключитесь на «Новую» и повторите просьбу',
  ],

  ['ENOENT: no such file', 'Файл не найден'],
  ['Request timed out', 'Не дождался ответа'],
  ['Ошибка 17:\nстек.', OTHER],
  ['', OTHER],
  [undefined, OTHER],
])('%j is told as «%s»', (result, reason) => {
  // The default parameter of failureReason stands in for undefined only, so a missing result and
  // an empty one end in the same reason.
  expect(failureReason(result ?? undefined)).toBe(reason);
});
