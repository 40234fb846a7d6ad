/*
 * Compares the text on disk with the expected config, first as a whole and then by outermost
 * member, and reports the members that differ with secrets hidden.
 */
import { isJsonObject } from '../../../contract/json-object.ts';
import { type ConfigMismatch, hiding, isTooDeep, secretsOf, withoutSecrets } from './config-mismatch.ts';
import type { EngineConfig } from './engine-config.ts';

/** Compares the file that the engine will read with what was written; a difference in white space is none. */
export function verifyWrittenConfig(
  onDisk: string,
  expected: EngineConfig,
  extraSecrets: readonly string[],
): readonly ConfigMismatch[] {
  // The usual case, settled without parsing; the format has to match the one that the file is
  // written in.
  if (onDisk === JSON.stringify(expected, null, 2)) return [];
  const secrets = secretsOf(expected, extraSecrets);
  const show = hiding(secrets);
  let read: unknown;
  try {
    read = JSON.parse(onDisk);
  } catch {
    return [{ key: 'config', expected: 'the generated config', actual: 'unparseable JSON' }];
  }
  if (!isJsonObject(read) || isTooDeep(read)) return [{ key: 'config', expected: 'an object', actual: show(read) }];

  const written = new Map<string, unknown>(Object.entries(expected));
  const found = new Map(Object.entries(read));
  // The order of the outermost members is ignored, but within each one it counts, as their JSON
  // texts are compared.
  return [...new Set([...written.keys(), ...found.keys()])]
    .filter((name) => JSON.stringify(written.get(name)) !== JSON.stringify(found.get(name)))
    .map((name) => {
      // Once secrets are hidden, two different values can look the same; fixed words then take
      // their place.
      const shown = { expected: show(written.get(name)), actual: show(found.get(name)) };
      return {
        key: withoutSecrets(name, secrets),
        ...(shown.expected === shown.actual ? { expected: 'the generated value', actual: 'a different one' } : shown),
      };
    });
}
