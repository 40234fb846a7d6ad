/*
 * Turns the text of a failed call into a short Russian reason for the person. failureReason goes
 * from narrow to broad: refusals of permission, then the ordered patterns, then a text already
 * written for the person, and at last a general sentence. cellFailure stands apart and covers
 * Python cells that returned a result but ended badly. Everything is recognized by the wording of
 * the text, so these tables and the sentences they match have to change together.
 */
import { RUN_PYTHON } from '../../../contract/tool-names.ts';
import { type CellTrouble, cellTroubleIn } from '../../../shared/cell-troubles.ts';
import { REFUSAL_REASONS } from '../../../shared/refusal-reasons.ts';
import type { ToolCallPart } from '../../thread-runtime/thread-message.ts';
import {
  CONNECTOR_MISSING_REFUSAL,
  CONNECTOR_PAGE_READ_REFUSAL,
  UNKNOWN_SITE_REFUSAL,
} from '../../wording/agent-refusals.ts';

/**
 * Told when a rule stopped the call and no listed protection explains it.
 */
const FORBIDDEN = 'Сюда ассистенту нельзя ни в каком режиме';
/**
 * Told when the person's own answer stopped the call; it is reached both from protectionReason and
 * from the patterns in REASONS.
 */
const DECLINED = 'Вы запретили';

/** How the engine tells the model that a call was refused, and why. */
const REFUSED = 'rejected permission to use this specific tool call with the following feedback';
/** What the model is told of the person's own answers. */
const BY_PERSON = /feedback: The (?:person (?:declined|did not allow|does not want|forbade)|script has invisible)/;
/**
 * The engine's other form of refusal, which is looked for only when the text lacks REFUSED.
 */
const AGAINST_THE_RULES = 'specified a rule which prevents you from using this specific tool call';

/**
 * Looked up as exact substrings, and only in texts that contain REFUSED. The first pair found
 * wins, which matters if a text holds two of them. A refusal that isn't listed still gets an
 * answer, but only the general DECLINED or FORBIDDEN.
 */
const PROTECTIONS: readonly (readonly [refusal: string, reason: string])[] = [
  [REFUSAL_REASONS.engineRules, 'Настройки самого ассистента менять нельзя ни в каком режиме'],
  [REFUSAL_REASONS.instructions, 'Файлы с указаниями для ассистента здесь создавать нельзя'],
  [REFUSAL_REASONS.appData, 'Здесь данные самого приложения — сюда ассистенту нельзя ни в каком режиме'],
  [REFUSAL_REASONS.launchPoint, 'Файлы, которые запускаются сами, ассистенту менять нельзя ни в каком режиме'],
  [REFUSAL_REASONS.engineStorage, 'Хранилище ассистента менять нельзя'],
  [REFUSAL_REASONS.unverifiable, 'Путь не удалось проверить — сюда ассистенту нельзя'],
  [
    REFUSAL_REASONS.adminShare,
    'Служебный сетевой доступ к диску — сюда ассистенту нельзя, откройте папку через обычную общую папку',
  ],
  [
    REFUSAL_REASONS.closedAddress,
    'Адрес ведёт внутрь компьютера или в закрытую сеть — туда ассистенту нельзя ни в каком режиме',
  ],
  [REFUSAL_REASONS.unknownAddress, 'Не удалось узнать, куда ведёт адрес, — страница не открыта'],
  [REFUSAL_REASONS.unchecked, 'Не удалось проверить, куда ведёт действие, — в «Авто» такое не выполняется'],
  [
    REFUSAL_REASONS.repeatedCall,
    'Ассистент повторял одно и то же действие — в «Авто» он остановлен, чтобы сменить подход',
  ],
  [REFUSAL_REASONS.uncheckedConnector, 'Не удалось разобрать вызов коннектора — в «Авто» такое не выполняется'],
  [REFUSAL_REASONS.irreversible, 'Сохранить, отправить, удалить или оплатить на сайте может только человек'],
  [CONNECTOR_MISSING_REFUSAL, 'Такого инструмента нет в ваших коннекторах'],
  [
    CONNECTOR_PAGE_READ_REFUSAL,
    'Ассистент читал страницы или файлы — до нового чата в коннекторах он может только читать',
  ],
  [UNKNOWN_SITE_REFUSAL, 'Не удалось понять, о каком сайте речь'],
];

/** The first that fits says why. */
const REASONS: readonly (readonly [RegExp, string])[] = [
  [/"status":"rolled_back"/, 'Правка не применилась, документ не изменён'],
  [/"status":"rollback_failed"/, 'Правка применилась не полностью'],
  [/person declined to upload/i, 'Вы запретили — файл остался на компьютере'],
  [/user (?:has )?(?:rejected|declined|denied)|rejected permission/i, DECLINED],
  [
    /too many sandboxes/i,
    'Песочницу заняли другие ваши чаты, она освободится сама примерно через 15 минут без расчётов в них',
  ],
  [/the cell may have run/, 'Связь с сервером прервалась: неизвестно, выполнен ли расчёт'],
  [/Orvanta stopped waiting for it/, 'Расчёт ещё идёт на сервере, но ждать его дальше нельзя'],
  [/Another cell of this chat is still running/, 'В этом чате ещё идёт другой расчёт'],
  [/sandbox is not (?:available|enabled)/, 'Песочница на сервере недоступна'],
  [/sandbox time for today is used up/, 'Время расчётов на сегодня закончилось'],
  [/^editor_modal:/, 'Программа ждёт вас: закройте в ней открытое окно или закончите ввод'],
  [/did not answer\. Check whether this call took effect/, 'Программа не ответила: неизвестно, выполнено ли действие'],
  [/check whether it happened/, 'Неизвестно, выполнено ли действие'],
  [/could not (?:be reached|reach the server)/i, 'Сервер недоступен'],
  [/service that reads documents is not available/, 'Сервер сейчас не читает документы'],
  [/could not read (?:it|this document)\b/, 'Документ не удалось прочитать'],
  [/could not record that this chat read a file/, 'Запись на диск не удалась — файл не прочитан'],
  [/^This is a temporary chat/, 'Временный чат не пользуется «Файлами»'],
  [/^Nothing was run: this is a temporary chat/, 'Временный чат ничего не считает на сервере'],
  [/did not accept this account's session/i, 'Нужно войти заново — дашборд не показан'],
  [/the server failed/i, 'Сбой на сервере — дашборд не показан'],
  [/spec is too large to show|\(payload_too_large\)/, 'Данных слишком много для дашборда'],
  [/answered in a form/i, 'Ответ сервера не прочитан: неизвестно, сохранён ли дашборд'],
  [/no such file|not found|does not exist|enoent/i, 'Файл не найден'],
  [/permission denied|access denied|access is denied|eacces|eperm|forbidden/i, 'Нет доступа'],
  [/timed? ?out/i, 'Не дождался ответа'],
];

/** Some refusals are written for the person: a sentence or two in Russian, and nothing else. */
const FOR_PERSON = /^([А-ЯЁ][^\n]{0,300})\.$/;

/** Why a call failed, for the person; without the last full stop. */
export function failureReason(result = ''): string {
  // Protections must come first: REASONS has a pattern for "rejected permission", which is how
  // REFUSED begins, so it would tell every such refusal as the person's own. Within REASONS the
  // order counts too: a result with "status":"rolled_back" and the error "not found" is told as an
  // edit that wasn't applied, not as a missing file. "Request timed out" passes the protections
  // with null and ends at «Не дождался ответа».
  return (
    protectionReason(result) ??
    REASONS.find(([pattern]) => pattern.test(result))?.[1] ??
    FOR_PERSON.exec(result)?.[1] ??
    'Инструмент вернул ошибку'
  );
}

/**
 * Keyed by the whole CellTrouble type, so a new kind of trouble won't compile until it has a
 * sentence here.
 */
const CELL_FAILURES: Readonly<Record<CellTrouble, string>> = {
  error: 'В коде расчёта ошибка',
  timeout: 'Расчёт не уложился в отведённое время',
  oom: 'Расчёту не хватило памяти',
  lost: 'Сервер не довёл расчёт до конца',
};

/** The same for a Python cell that ran, but didn't end well; null for every other call. */
export function cellFailure({ toolName, result = '' }: Pick<ToolCallPart, 'toolName' | 'result'>): string | null {
  // The tool name is checked first, because another tool's output could contain text that reads
  // like a cell's trouble.
  const trouble = toolName === RUN_PYTHON ? cellTroubleIn(result) : null;
  // Null passes through when the call wasn't a cell or no trouble was found in it.
  return trouble && CELL_FAILURES[trouble];
}

/**
 * Null means that the text is no refusal of permission, and it lets failureReason go on to its
 * patterns.
 */
function protectionReason(result: string): string | null {
  if (result.includes(REFUSED)) {
    const protection = PROTECTIONS.find(([refusal]) => result.includes(refusal))?.[1];
    // Without a listed protection, the feedback decides: "feedback: The person declined" gives «Вы
    // запретили», while "feedback: something else" is put down to the rules.
    return protection ?? (BY_PERSON.test(result) ? DECLINED : FORBIDDEN);
  }
  return result.includes(AGAINST_THE_RULES) ? FORBIDDEN : null;
}
