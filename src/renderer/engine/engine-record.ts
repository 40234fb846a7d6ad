import { isJsonObject } from '../../contract/json-object.ts';

export type EngineRecord = Readonly<Record<string, unknown>>;

/** The engine is an outside program: what it sends is read field by field, and what doesn't fit is passed over. */
export function recordOf(value: unknown): EngineRecord | null {
  return isJsonObject(value) ? value : null;
}

export function recordsOf(value: unknown): readonly EngineRecord[] {
  return Array.isArray(value) ? value.filter(isJsonObject) : [];
}

export function textOf(value: unknown): string | null {
  return typeof value === 'string' ? value : null;
}

/** A stamp counts only as a finite number above 0. */
export function stampOf(value: unknown): number | null {
  return typeof value === 'number' && Number.isFinite(value) && value > 0 ? value : null;
}

/** How long something took, by the engine's record of when it began and ended. */
export function durationOf(time: unknown): number | null {
  const { start, end } = recordOf(time) ?? {};
  return typeof start === 'number' && typeof end === 'number' && end >= start ? end - start : null;
}
