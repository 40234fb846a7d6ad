/*
 * Turns the reasons for refusing a skill into Russian sentences that say what is wrong and what to
 * do. An entry of the list is first narrowed to the few details that a phrase may use, then its
 * reason picks a phrase from one table, which puts in the details that are there. The finished
 * phrases are joined into one text without repeats. A reason outside the table gets a general
 * sentence instead of failing, and a list that can't be read gives null.
 */
import { isJsonObject } from '../../contract/json-object.ts';
import { shownName } from '../../shared/hidden-characters.ts';

/** What a refusal of a skill may tell besides its reason. */
interface RejectionDetail {
  /**
   * The unit depends on the reason: bytes for sizes, characters for a description, a count for
   * files.
   */
  readonly limit: number | null;
  readonly file: string | null;
  readonly line: number | null;
  readonly name: string | null;
}

export const NO_DETAIL: RejectionDetail = { limit: null, file: null, line: null, name: null };

/**
 * A detail of the wrong type becomes null on its own, so a line sent as "3" costs the sentence its
 * line number but not the file name beside it.
 */
export function readRejectionDetail(entry: unknown): RejectionDetail {
  if (!isJsonObject(entry)) return NO_DETAIL;
  const { limit, file, line, name } = entry;
  return {
    limit: typeof limit === 'number' ? limit : null,
    file: typeof file === 'string' ? file : null,
    line: typeof line === 'number' ? line : null,
    name: typeof name === 'string' ? name : null,
  };
}

const MIB = 1_048_576;

/**
 * Takes a limit in bytes: 8_388_608 / 1_048_576 gives « (8 МБ)». The leading space belongs to the
 * insert, so a phrase without a limit keeps no gap.
 */
const size = ({ limit }: RejectionDetail) => (limit === null ? '' : ` (${Math.round(limit / MIB)} МБ)`);
const line = ({ line: number }: RejectionDetail) => (number === null ? '' : ` (строка ${number})`);
/**
 * In the genitive, for the middle of a sentence; the next but one below is in the nominative and
 * opens it.
 */
const aFile = ({ file }: RejectionDetail) => (file === null ? 'одного из вложенных файлов' : `файла ${file}`);
const subject = ({ file }: RejectionDetail, unnamed: string) => (file === null ? unnamed : `Файл ${file}`);
/**
 * Here the file is the second of a clashing pair, not the one that the sentence is about.
 */
const other = ({ file }: RejectionDetail) => (file === null ? '' : ` (другой — ${file})`);

/**
 * Keys are the reason codes, matched exactly. The type takes any string, so the compiler won't
 * notice a missing reason: it would be told as unknown. Each phrase has to read well with all
 * details null, and ends without a full stop because the phrases are joined with one.
 */
const PHRASES: Readonly<Record<string, (detail: RejectionDetail) => string>> = {
  empty: () => 'Файл SKILL.md пустой — впишите в него шапку и текст навыка',
  unstorable: () => 'В SKILL.md есть символы, которые сервер не может сохранить — пересохраните файл в кодировке UTF-8',
  file_too_large: (detail) =>
    `SKILL.md больше допустимого размера${size(detail)} — сократите его или вынесите часть в отдельные файлы рядом`,
  bundle_too_large: (detail) =>
    `Навык вместе с файлами больше допустимого размера${size(detail)} — уберите лишние файлы из папки навыка`,
  no_front_matter: () => 'В начале SKILL.md нет шапки между строками «---» — добавьте её с полями name и description',
  front_matter_not_yaml: (detail) =>
    `Шапка SKILL.md не читается${line(detail)} — проверьте отступы (только пробелы, без табуляции), уберите якоря и ссылки (& и *) и возьмите значения со спецсимволами в кавычки`,
  front_matter_duplicate_key: (detail) => `В шапке SKILL.md поле повторяется${line(detail)} — оставьте одно`,
  name_not_text: () =>
    'Имя навыка в шапке читается не как текст, а как число, дата или «да/нет» — возьмите его в кавычки',
  name_not_slug: () =>
    'Имя навыка в шапке должно быть строчным ярлыком: только a-z, 0-9, дефис и подчёркивание — переименуйте навык в шапке',
  description_missing: () =>
    'В шапке навыка нет описания — добавьте строку description: с тем, что делает навык и когда он нужен',
  description_needs_quotes: (detail) =>
    `В описании навыка${line(detail)} есть символы, из-за которых его нужно взять в кавычки (например, двоеточие с пробелом или @ в начале) — возьмите описание в кавычки`,
  description_not_text: () =>
    'Описание навыка читается не как текст, а как число, дата или «да/нет» — возьмите его в кавычки',
  description_block_scalar: () => 'Описание в шапке записано блоком (> или |) — запишите его одной строкой',
  // The limit counts characters here, so it is put in as it is and not through the conversion to
  // megabytes.
  description_too_long: ({ limit }) =>
    limit === null
      ? 'Описание навыка слишком длинное — сократите его'
      : `Описание навыка длиннее ${limit} символов — сократите его`,
  description_unstorable: () =>
    'В описании навыка есть символы, которые сервер не может сохранить — пересохраните файл в кодировке UTF-8',
  reference_path_empty: () => 'У одного из вложенных файлов пустое имя — переименуйте его',
  reference_path_too_long: (detail) => `Путь ${aFile(detail)} слишком длинный — укоротите имя или вложенность папок`,
  reference_path_unstorable: (detail) => `В имени ${aFile(detail)} недопустимые символы — переименуйте его`,
  reference_path_shadows_skill: ({ file }) =>
    `Вложенный ${file === null ? 'файл' : `файл ${file}`} не может называться SKILL.md — переименуйте его`,
  reference_path_unsafe: (detail) =>
    `Путь ${aFile(detail)} выходит за папку навыка — положите файл внутрь папки навыка`,
  reference_path_duplicate: ({ file }) =>
    file === null
      ? 'Два вложенных файла называются одинаково (без учёта регистра букв) — переименуйте один из них'
      : `Файл ${file} называется так же, как другой (без учёта регистра букв) — переименуйте один из них`,
  reference_unstorable: (detail) =>
    `В содержимом ${aFile(detail)} недопустимые символы — пересохраните его в кодировке UTF-8 или уберите из навыка`,
  reference_too_large: (detail) =>
    `${subject(detail, 'Один из вложенных файлов')} больше допустимого размера${size(detail)} — сократите его или уберите из навыка`,
  too_many_references: ({ limit }) =>
    limit === null
      ? 'В навыке слишком много файлов — уберите лишние'
      : `В навыке больше ${limit} файлов — уберите лишние`,
  reference_binary: (detail) =>
    `${subject(detail, 'Один из файлов')} не текст (картинка, PDF или документ) — такие вложения сервер пока не принимает, уберите файл из навыка`,
  reference_not_base64: (detail) =>
    `${subject(detail, 'Один из файлов')} пришёл повреждённым — выберите папку или архив навыка заново`,
  skill_not_utf8: () => 'SKILL.md сохранён не в UTF-8 — пересохраните его в кодировке UTF-8',
  skill_name_duplicate: (detail) =>
    `В архиве два навыка ${detail.name === null ? 'с одним именем' : `«${detail.name}»`}${other(detail)} — переименуйте один из них в шапке`,
  skill_file_ambiguous: (detail) =>
    `В папке два файла навыка, отличающихся только регистром букв${other(detail)} — оставьте один`,
};

/**
 * Looks at own keys only: a reason such as "toString" would otherwise find the method that the
 * table inherits.
 */
export const isKnownReason = (reason: unknown): reason is string =>
  typeof reason === 'string' && Object.hasOwn(PHRASES, reason);

/** Why a skill was refused; null for a reason that this version doesn't know. */
export function skillRejectionPhrase(reason: unknown, detail = NO_DETAIL): string | null {
  // The file name goes through shownName before a phrase can put it in. Null stays null, which is
  // what makes the phrases choose their unnamed wording.
  const file = detail.file && shownName(detail.file);
  return isKnownReason(reason) ? (PHRASES[reason]?.({ ...detail, file }) ?? null) : null;
}

export const SKILL_REJECTION_UNKNOWN =
  'Сервер не принял навык по причине, которой это приложение ещё не знает — обновите приложение';
/**
 * For the reason "invalid", which has no entry in the table: skillRejectionPhrase alone gives null
 * for it.
 */
const MALFORMED = 'Сервер не принял состав навыка — обновите приложение и попробуйте снова';

/** All that is wrong with a refused skill, each thing once; null when the server's list can't be read. */
export function skillRejectionWords(rejections: readonly unknown[]): string | null {
  // One entry that isn't an object makes the whole list unreadable, so ['empty'] gives null and
  // not a partial account.
  if (rejections.length === 0 || !rejections.every(isJsonObject)) return null;
  const phrases = rejections.map((entry) =>
    entry.reason === 'invalid'
      ? MALFORMED
      : (skillRejectionPhrase(entry.reason, readRejectionDetail(entry)) ?? SKILL_REJECTION_UNKNOWN),
  );
  // Compares finished sentences, not reasons: two oversized files with different names are both
  // told, while two different unknown reasons come out as one sentence. The order of first
  // appearance stays.
  return [...new Set(phrases)].join('. ');
}
