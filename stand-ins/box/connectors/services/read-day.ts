/*
 * Reads a text as a UTC day and refuses what isn't one.
 */
import { type Result, refusal, success } from '../../../../src/shared/result.ts';

export function readDay(text: string): Result<Date> {
  const day = new Date(`${text}T00:00:00Z`);
  // A month alone could parse and 30 February roll over to March, hence both text checks.
  const isDay = !Number.isNaN(day.getTime()) && day.toISOString().startsWith(text) && text.length === 10;
  return isDay ? success(day) : refusal('date must be a day such as 2026-03-05.');
}
