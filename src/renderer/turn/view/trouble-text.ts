/*
 * Words a connection trouble for the person: what went wrong, found by markers in the reason, then
 * what comes next.
 */
import { CONNECTION_LOST_MARKERS, type TurnTrouble } from '../following/turn-trouble.ts';

const LONG_WAIT_MS = 60_000;

/** By what the engine's message holds. */
const REASONS: readonly (readonly [markers: readonly string[], text: string])[] = [
  [['upstream_timeout'], 'Модель не ответила вовремя.'],
  [['upstream_unreachable'], 'С моделью не удалось связаться.'],
  [['upstream_error'], 'Провайдер модели вернул ошибку.'],
  [CONNECTION_LOST_MARKERS, 'Нет связи с сервером Orvanta.'],
];

export function troubleText({ reason, attempt, waitMs = 0 }: TurnTrouble): string {
  // The first row with a matching marker wins, so the order of the rows matters.
  const known = REASONS.find(([markers]) => markers.some((marker) => reason.includes(marker)));
  // A wait of 90 000 ms is told as 2 minutes; 59 999 ms still names the attempt.
  const next =
    waitMs >= LONG_WAIT_MS
      ? `Следующая попытка через ${Math.round(waitMs / 60_000)} мин — лучше остановить ход и попробовать снова.`
      : `Пробую снова, попытка ${attempt}. Можно остановить ход.`;
  return `${known?.[1] ?? 'Связь с моделью прервалась.'} ${next}`;
}
