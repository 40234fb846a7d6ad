/*
 * Turns a refused request into one Russian sentence for the person. The answer's error code is
 * looked up first among the sentences built from its details, then among the fixed ones; after
 * that come the capability refusal, the separate code field and at last the HTTP status. Each step
 * gives way to the next when it has nothing to say, so a code that isn't known here still ends in
 * a sentence. The body is treated as unknown data, and each detail's type is checked before it is
 * put into words.
 */
import { asJsonObject, ownEntry } from '../../contract/json-object.ts';
import {
  readRejectionDetail,
  SKILL_REJECTION_UNKNOWN,
  skillRejectionPhrase,
  skillRejectionWords,
} from './skill-rejections.ts';

/** Whoever changes the organisation's settings is told so when nothing says it better. */
export const SESSION_GONE = 'Сессия закончилась — войдите заново';
/**
 * Exported for callers that have no answer to pass to the lookup, as it isn't used below.
 */
export const UNREACHABLE = 'Сервер недоступен';
/**
 * For a status of 500 and above when the body explains nothing.
 */
const BOX_ERROR = 'Сервер ответил ошибкой';
/**
 * Stands both for the code invalid_request and for statuses below 500 that have no words of their
 * own.
 */
const REJECTED = 'Сервер не принял запрос';

/** Why the server refused a change of its catalogues, by the code it gives. */
const CATALOG_REASON: ReadonlyMap<string, string> = new Map(
  Object.entries({
    forbidden: 'Недостаточно прав: этой записью распоряжается другой отдел или админ сервера',
    not_found: 'Запись не найдена — возможно, её уже удалили',
    conflict: 'Такая запись уже есть',
    invalid_request: REJECTED,
    duplicate_provider_model: 'Такая модель у этого провайдера уже заведена',
    default_model_conflict: 'Модель транскрипции по умолчанию уже назначена другой записи',
    unknown_provider: 'Провайдер не найден',
    default_unsupported_for_kind: 'По умолчанию назначается только модель транскрипции',
    capability_not_applicable: 'Возможности ввода есть только у чат-моделей',
    exactly_one_subject: 'У доступа должен быть ровно один получатель',
    unknown_subject: 'Такого сотрудника или отдела нет',
    unknown_folder: 'Такой папки нет — возможно, её только что удалили',
    skill_front_matter_field: 'Имя и описание навыка задаются в его файле SKILL.md, а не правкой записи',
    slug_taken: 'Такой ярлык уже занят другим коннектором',
    tool_changed: 'Инструмент изменился с момента, как вы его видели — обновите список',
    tool_missing: 'Инструмент пропал у сервиса — одобрять нечего',
    scope_move_is_separate: 'Область меняется переносом, а не правкой — обновите приложение',
    transport_not_supported: 'Такой транспорт сервер не поддерживает',
    secret_storage_unavailable: 'Сервер не умеет хранить ключи: секрет сохранять некуда',
    header_names_ambiguous: 'С ключом заголовок должен быть один — иначе неизвестно, в какой его подставлять',
    unknown_group: 'Такого отдела нет — возможно, его только что расформировали',
    personal_access_invalid: 'Поля не сходятся с адресом: проверьте метки в адресе',
    personal_access_needs_per_user: 'Поля для ключа задаются только при личном входе каждого сотрудника',
    personal_access_conflicts_with_oauth: 'Ключ и вход через сервис вместе не задаются — уберите клиента OAuth',
    visibility_removed:
      'Этот сервер новее приложения: «только тем, кому выдана» больше нет — сужение задаётся областью записи. Обновите приложение',
    group_not_empty: 'В отделе остались записи — сначала перенесите или удалите их',
    personal_shelf_not_supported: 'У этого каталога личной полки нет',
    personal_move_not_supported: 'Перенести запись на личную полку нельзя — только в отдел или в общее',
    personal_shelf_belongs_to_owner: 'Личную запись переносит только её владелец',
    name_taken_in_target: 'На новом месте уже есть запись с таким именем — переименуйте её или ту',
    default_model_must_be_shared: 'Модель транскрипции по умолчанию остаётся общей — отделу её отдать нельзя',
    personal_scope_not_grantable: 'Личную запись сотрудника нельзя выдать другому — её сначала переносят в отдел',
    folder_not_empty: 'В папке остались навыки',
    folder_in_other_scope:
      'Выбранная папка лежит в другой области — выберите папку в той же области, куда кладёте навык',
    not_an_archive: 'Это не архив — нужен zip',
    empty_archive: 'Архив пустой',
    no_skills_in_archive: 'В архиве нет ни одного навыка: у каждого должна быть папка с SKILL.md',
    folder_required: 'В архиве несколько навыков — назовите папку, в которую их положить',
    preset_references_unavailable:
      'Пресет ссылается на навыки или коннекторы, которых не видно в его области — они отмечены у полей',
    preset_asset_unknown: 'Картинка группы не найдена на сервере — уберите её',
    preset_order_mismatch: 'Список пресетов изменился, пока вы его переставляли — обновите его',
  }),
);

/**
 * Two codes share this sentence, so the person reads the same whichever of them the server sends.
 */
const EMAIL_TAKEN = 'Этот адрес почты уже занят';

/** The same of a change of people and their rights. */
const PLUGIN_REASON: ReadonlyMap<string, string> = new Map(
  Object.entries({
    // biome-ignore-start lint/style/useNamingConvention: codes of the server
    USER_ALREADY_EXISTS_USE_ANOTHER_EMAIL: EMAIL_TAKEN,
    USER_ALREADY_EXISTS: EMAIL_TAKEN,
    YOU_ARE_NOT_ALLOWED_TO_SET_NON_EXISTENT_VALUE: 'Такой роли не существует',
    YOU_ARE_NOT_ALLOWED_TO_CHANGE_USERS_ROLE: 'Менять роли может только владелец',
    YOU_ARE_NOT_ALLOWED_TO_BAN_USERS: 'Недостаточно прав, чтобы блокировать сотрудников',
    YOU_ARE_NOT_ALLOWED_TO_DELETE_USERS: 'Удалять сотрудников нельзя — их блокируют',
    YOU_CANNOT_BAN_YOURSELF: 'Себя заблокировать нельзя',
    // biome-ignore-end lint/style/useNamingConvention: as above
  }),
);

/** The one sentence that a refused request is told by. */
export function reason(status: number, body: unknown): string {
  // The three fields are independent: error picks the catalogue sentence, code the one about
  // people, and capability only fills in a refusal of that name. Any of them may be missing or of
  // another type.
  const { error, code, capability } = asJsonObject(body);
  // The order decides when several could answer. Details come before the fixed sentence because
  // they say more: group_not_empty with 3 records names the number, and without a count falls to
  // the general wording. An unknown error doesn't stop the search, so a known code beside it is
  // still used; the status comes last since it says least.
  return (
    (typeof error === 'string' && (detailed(error, body) ?? CATALOG_REASON.get(error))) ||
    (error === 'capability_refused' && capabilityWords(capability)) ||
    (typeof code === 'string' && PLUGIN_REASON.get(code)) ||
    byStatus(status)
  );
}

/**
 * A name that isn't text is left out instead of being printed as it came.
 */
const capabilityWords = (capability: unknown) =>
  typeof capability === 'string'
    ? `Провайдер не подтвердил возможность: ${capability}`
    : 'Провайдер не подтвердил заявленную возможность';

/**
 * Reached when neither the error nor the code is known, so it must return a sentence for any
 * number.
 */
function byStatus(status: number): string {
  switch (status) {
    // The same constant that is exported, so an ended session reads alike wherever it is noticed.
    case 401:
      return SESSION_GONE;
    case 403:
      return 'Недостаточно прав';
    case 404:
      return 'Запись не найдена — возможно, её уже удалили';
    case 413:
      return 'Файл слишком большой для сервера — уберите крупные файлы или разделите загрузку';
    default:
      // 502 is told as the server's own error, 422 as a request it didn't accept. The split at 500
      // follows the HTTP classes.
      return status >= 500 ? BOX_ERROR : REJECTED;
  }
}

/**
 * Derived from the helper's return type, so the two can't drift apart.
 */
type Details = ReturnType<typeof asJsonObject>;

/** What the server tells besides the code; null where that says nothing more. */
const DETAILED: Readonly<Record<string, (details: Details) => string | null>> = {
  // Only text entries are listed: ['a', 5, 'b'] gives "a, b".
  names_taken({ skills }) {
    const names = textsOf(skills);
    // An empty or unreadable list would leave a gap after the colon, and the advice to tick the
    // box is dropped with it.
    if (names === '') return 'Навыки с такими именами уже есть в каталоге';
    return `Уже есть в каталоге: ${names}. Отметьте «заменить», чтобы обновить их.`;
  },
  // The folder's name is quoted only when it is text; otherwise the sentence does without it.
  folder_name_taken: ({ name }) =>
    typeof name === 'string'
      ? `В новой области уже есть папка «${name}» — переименуйте одну из них`
      : 'В новой области уже есть папка с таким именем',
  skill_names_taken({ skills }) {
    const names = textsOf(skills);
    // With no names the && yields the empty string, so neither colon nor list is added.
    return `В новой области уже есть навыки с такими именами${names && `: ${names}`}`;
  },
  // Null for anything but a list lets the fixed sentence for invalid_request take over.
  invalid_request: ({ rejected }) => (Array.isArray(rejected) ? skillRejectionWords(rejected) : null),
  // Anything but a list becomes an empty one, which ends in the sentence about an archive that
  // can't be read.
  invalid_archive: ({ rejected }) => archiveWords(Array.isArray(rejected) ? rejected : []),
  too_many_skills: ({ limit }) =>
    typeof limit === 'number'
      ? `За одну загрузку принимается не больше ${limit} навыков`
      : 'В архиве слишком много навыков',
  archive_too_large: () =>
    'Архив слишком большой для одной загрузки — уберите крупные файлы или разделите архив на части',
  // Null without a number hands over to the fixed sentence of the same code, so both tables must
  // keep this entry. The same holds for folder_not_empty below.
  group_not_empty: ({ records }) =>
    typeof records === 'number' ? `В отделе осталось записей: ${records} — сначала перенесите или удалите их` : null,
  folder_not_empty: ({ skills }) => (typeof skills === 'number' ? `В папке ещё ${skills} навыков` : null),
};

/**
 * Null has two sources: the code has no entry in the table, or its entry found nothing usable in
 * the details.
 */
function detailed(code: string, body: unknown): string | null {
  // Looks at the table's own entries, because a plain index with 'toString' would find an
  // inherited function and call it. Missing details are read as an empty object, so each entry
  // above must cope with undefined fields.
  return ownEntry(DETAILED, code)?.(asJsonObject(asJsonObject(body).details)) ?? null;
}

/**
 * Gives the empty string both for something that isn't a list and for a list without text; callers
 * test for that.
 */
const textsOf = (list: unknown) =>
  Array.isArray(list) ? list.filter((entry) => typeof entry === 'string').join(', ') : '';

/**
 * Tells the first rejected entry in full and only counts the others, which keeps a long list to
 * one message.
 */
function archiveWords(rejected: readonly unknown[]): string {
  // Undefined for an empty list, which the check of the path below turns into the general
  // sentence.
  const [first] = rejected;
  const { at, code } = asJsonObject(first);
  // Without a path there is nothing to point the person to, so a code, if there is one, is left
  // aside too.
  if (typeof at !== 'string') return 'Архив не разобрать: в нём есть запись, которая не похожа на навык';
  const why =
    typeof code === 'string'
      ? `: ${skillRejectionPhrase(code, readRejectionDetail(first)) ?? SKILL_REJECTION_UNKNOWN}.`
      : ' — исправьте её и попробуйте снова.';
  // The first entry is already named, so three entries give "Ещё 2" and a single one adds nothing.
  const more = rejected.length > 1 ? ` Ещё ${rejected.length - 1} с ошибками.` : '';
  // Both forms of the reason close with a full stop, so the count can follow as a sentence of its
  // own.
  return `Загрузка отменена целиком из-за записи ${at}${why}${more}`;
}
