/** Whoever changes the organisation's settings is told so when nothing says it better. */
export const SESSION_GONE = 'Сессия закончилась — войдите заново';
export const UNREACHABLE = 'Сервер недоступен';
export const BOX_ERROR = 'Сервер ответил ошибкой';
export const REJECTED = 'Сервер не принял запрос';

/** Why the server refused a change of its catalogues, by the code it gives. */
export const CATALOG_REASON: ReadonlyMap<string, string> = new Map(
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
