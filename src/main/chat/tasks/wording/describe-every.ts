/*
 * Words an interval in minutes as a Russian phrase, in hours where they come out whole.
 */
import { pluralRu } from '../../../../shared/plural-ru.ts';

const MINUTES_IN_HOUR = 60;

export const countedMinutes = (count: number) => `${count} ${pluralRu(count, ['минуту', 'минуты', 'минут'])}`;

const countedHours = (count: number) => `${count} ${pluralRu(count, ['час', 'часа', 'часов'])}`;

export function describeEvery(minutes: number): string {
  if (minutes === 1) return 'каждую минуту';
  if (minutes === MINUTES_IN_HOUR) return 'каждый час';
  const hours = minutes / MINUTES_IN_HOUR;
  // 120 minutes become 2 hours, while 90 would be 1.5 and stay minutes.
  return `каждые ${Number.isInteger(hours) ? countedHours(hours) : countedMinutes(minutes)}`;
}
