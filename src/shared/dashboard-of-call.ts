import { asJsonObject, type JsonObject } from '../contract/json-object.ts';
import { jsonObjectIn } from './json-object-in.ts';

/** Stands in the refusal of a call that was the last one allowed for its dashboard in this turn. */
export const SPEC_ATTEMPTS_SPENT = 'attempts on this dashboard are spent';

/** A dashboard's spec, which the model writes as a record or as the text of one. */
export const writtenSpec = (spec: unknown): JsonObject =>
  asJsonObject(typeof spec === 'string' ? jsonObjectIn(spec) : spec);

/** Calls that are about the same dashboard have the same key: a new one is known by its title. */
export function dashboardOfCall({ artifactId, spec }: Readonly<JsonObject>): string {
  if (typeof artifactId === 'string' && artifactId !== '') return `id:${artifactId}`;
  const { title } = writtenSpec(spec);
  return `new:${typeof title === 'string' ? title.trim() : ''}`;
}
