import type { JsonObject } from '../contract/json-object.ts';
import { writtenSpec } from './read-spec-input.ts';

/** Calls that are about the same dashboard have the same key: a new one is known by its title. */
export function dashboardOfCall({ artifactId, spec }: Readonly<JsonObject>): string {
  if (typeof artifactId === 'string' && artifactId !== '') return `id:${artifactId}`;
  const { title } = writtenSpec(spec);
  return `new:${typeof title === 'string' ? title.trim() : ''}`;
}
