import type { ThreadTable } from '../../../contract/file-preparation.ts';

/** What the model reads beside the parts of a table, when the person has just chosen them. */
export const PARTS_CHOSEN =
  'Человек выбрал работать с частями: ты видишь части, а не целую таблицу. Части — отдельные файлы, у каждой свой паспорт. Итог по части или по нескольким частям не называй итогом таблицы. Скажи об этом в начале ответа, а в дашборде допиши в заголовок «по части данных» и назови, по каким частям он построен.';
export const PARTS_CHOSEN_BEFORE =
  'Как и раньше, ты видишь части, а не целую таблицу: итог по части не называй итогом таблицы, скажи об этом в ответе и в заголовке дашборда.';

const REASONS: ReadonlyMap<string | undefined, string> = new Map([
  ['too_many_parts', 'частей больше, чем собирает подготовка'],
  ['too_large', 'таблица слишком большая для сборки'],
  ['timeout', 'сборка не уложилась во время'],
  ['convert_failed', 'части не удалось разобрать'],
  ['no_table', 'в частях не нашлось таблицы'],
  ['not_assembled', 'сборка не дошла до конца'],
]);

/** Why a table could not be put together, for the person and for the model. */
export function refusalWords({ title, note, reason }: ThreadTable): string {
  return note || `Таблицу «${title}» собрать из частей не удалось: ${REASONS.get(reason) ?? 'сборка не удалась'}.`;
}

export const partLine = ({ title }: ThreadTable): string =>
  `Часть таблицы «${title}»: её строки уже в собранной таблице — паспорт целого в этом сообщении выше.`;
