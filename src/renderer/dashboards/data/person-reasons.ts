/*
 * Turns the refusal text written for the model into short Russian reasons for the person.
 * personReasons splits the text into points, translates them one by one through personReason, then
 * drops duplicates and shortens the list. A point that matches no known phrase gets a general
 * reason, so the result isn't empty.
 */
import {
  CARD_NOT_OPENED,
  DATASET_UNAVAILABLE,
  ENC_REFERS_TO,
  KEEP_VERSION_TWO,
  MUST_BE_JSON_OBJECT,
  NO_SUCH_COLUMN,
  NOT_IN_DATASETS,
  NOT_VALID_JSON,
  ONE_BLOCK_CHANGED,
  pointsIn,
  SPEC_REQUIRED,
  VERSION_TWO_ONLY,
} from '../../../dashboard-spec/refusal-phrases.ts';

const SHOWN_REASONS = 2;

const UNFIXED = 'модель собрала дашборд с ошибками и не смогла их исправить';

/**
 * Phrases are joined as regex source without escaping, so they may hold patterns such as a digit
 * class.
 */
const told = (...phrases: readonly string[]) => new RegExp(phrases.join('|'), 'i');

const MISSING_COLUMN = told(`column "([^"]*)" ${NO_SUCH_COLUMN}`);

/** What the model was told, and how the person is told. */
const REASONS: readonly (readonly [RegExp, string])[] = [
  [
    told(`dataset "[^"]*"(?: version \\d+)? ${DATASET_UNAVAILABLE}`),
    'данные файла недоступны — возможно, файл удалён или заменён новой версией',
  ],
  [told(`"[^"]*" ${NOT_IN_DATASETS}`), 'дашборд ссылается на данные, которых нет в этом чате'],
  [told(NOT_VALID_JSON, MUST_BE_JSON_OBJECT), 'ответ модели пришёл повреждённым, и починить его не удалось'],
  [told('could not be computed', 'took too long', 'too long to compute'), 'не получилось посчитать данные для графика'],
  [told('too large', 'larger than', 'over the \\d+ MB'), 'данных слишком много для дашборда'],
  [
    told('cannot drop back', KEEP_VERSION_TWO),
    'модель попыталась заменить расчёт по файлу числами, вписанными вручную',
  ],
  [told(VERSION_TWO_ONLY), 'модель вписала числа вручную, а не посчитала их по данным'],
  [told(ONE_BLOCK_CHANGED), 'модель попыталась поправить один блок, а не прислать дашборд целиком'],
  [told('does not output', ENC_REFERS_TO), 'график ссылается на показатель, которого нет в посчитанных данных'],
  [told(CARD_NOT_OPENED), 'модель сначала открыла описание типа графика'],
  [told(SPEC_REQUIRED), 'модель не прислала дашборд'],
];

export const unbuiltReason = (result?: string) => `Не получилось собрать дашборд: ${personReasons(result)}`;

/** Why a dashboard was refused; what the person can understand goes before the rest. */
export function personReasons(result = ''): string {
  const points = pointsIn(result);
  // Text without points is translated as a whole. The Set keeps first-seen order, which decides
  // what survives the cut.
  const reasons = new Set((points.length > 0 ? points : [result]).map(personReason));
  // The general reason goes only when a more telling one stands beside it.
  if (reasons.size > 1) reasons.delete(UNFIXED);
  return [...reasons].slice(0, SHOWN_REASONS).join('; ');
}

export function personReason(point: string): string {
  // Tried before the table because this reply carries the column's name.
  const column = MISSING_COLUMN.exec(point)?.[1];
  if (column !== undefined) return `не нашёл в данных колонку «${column}»`;
  // The first matching row wins, so the order of REASONS matters for a point that fits two.
  return REASONS.find(([phrase]) => phrase.test(point))?.[1] ?? UNFIXED;
}
