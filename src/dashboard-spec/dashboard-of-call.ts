import type { JsonObject } from '../contract/json-object.ts';
import { writtenSpec } from './read-spec-input.ts';

/** Stands in the refusal of a call that was the last one allowed for its dashboard in this turn. */
export const SPEC_ATTEMPTS_SPENT = 'attempts on this dashboard are spent';

/** Calls that are about the same dashboard have the same key: a new one is known by its title. */
export function dashboardOfCall({ artifactId, spec }: Readonly<JsonObject>): string {
  if (typeof artifactId === 'string' && artifactId !== '') return `id:${artifactId}`;
  const { title } = writtenSpec(spec);
  return `new:${typeof title === 'string' ? title.trim() : ''}`;
}
