import { expect, test } from 'vitest';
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

const refused = (feedback: string) =>
  `The user rejected permission to use this specific tool call with the following feedback: ${feedback}`;

test.each([
  [refused(REFUSAL_REASONS.launchPoint), 'Файлы, которые запускаются сами, ассистенту менять нельзя ни в каком режиме'],
  [refused('something else'), 'Сюда ассистенту нельзя ни в каком режиме'],
  ...[
    ...[LIBRARY_FILE_OTHER, CONNECTOR_BLOCKED_REFUSAL, HIDDEN_SCRIPT_REFUSAL, agentSiteRefusal(null)],
    ...[inputRefusal('crm.example'), outboundRefusal('websearch', null)],
  ].map((answer): [string, string] => [refused(answer), 'Вы запретили']),
  [
    'The user has specified a rule which prevents you from using this specific tool call.',
    'Сюда ассистенту нельзя ни в каком режиме',
  ],
  ['The user rejected permission to use this specific tool call.', 'Вы запретили'],
  ['{"status":"rolled_back","error":"not found"}', 'Правка не применилась, документ не изменён'],
  ['ENOENT: no such file', 'Файл не найден'],
  ['Request timed out', 'Не дождался ответа'],
  ['The spec is too large to show (over 2 MB). Put aggregated rows into', 'Данных слишком много для дашборда'],
  [
    'Orvanta did not answer. Check whether this call took effect before you repeat it.',
    'Программа не ответила: неизвестно, выполнено ли действие',
  ],
  [
    'editor_modal: Excel is showing the dialog «Печать», and nothing can be read',
    'Программа ждёт вас: закройте в ней открытое окно или закончите ввод',
  ],
  ['Orvanta could not reach the server to run this cell. Try again in a moment.', 'Сервер недоступен'],
  [
    'The file «a.pdf» is linked to this chat, but Orvanta could not read it (timeout).',
    'Документ не удалось прочитать',
  ],
  ['The sandbox is not available on this server right now. Answer from', 'Песочница на сервере недоступна'],
  [
    'Эта модель плохо строит дашборды. Переключитесь на «Новую» и повторите просьбу.',
    'Эта модель плохо строит дашборды. Переключитесь на «Новую» и повторите просьбу',
  ],
  ['Ошибка 17:\nстек.', 'Инструмент вернул ошибку'],
  ['', 'Инструмент вернул ошибку'],
  [undefined, 'Инструмент вернул ошибку'],
])('%j is told as «%s»', (result, reason) => {
  expect(failureReason(result)).toBe(reason);
});
