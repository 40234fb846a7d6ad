import { isJsonObject, type JsonObject } from '../contract/json-object.ts';
import { jsonObjectIn } from './json-object-in.ts';

/** Stands in the refusal of a call that was the last one allowed for its dashboard in this turn. */
export const SPEC_ATTEMPTS_SPENT = 'attempts on this dashboard are spent';

/** Calls that are about the same dashboard have the same key: a new one is known by its title. */
export function dashboardOfCall({ artifactId, spec }: Readonly<JsonObject>): string {
  if (typeof artifactId === 'string' && artifactId !== '') return `id:${artifactId}`;
  const written = typeof spec === 'string' ? jsonObjectIn(spec) : spec;
  const title = isJsonObject(written) && typeof written.title === 'string' ? written.title : '';
  return `new:${title.trim()}`;
}
