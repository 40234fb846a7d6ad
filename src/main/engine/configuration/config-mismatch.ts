import { isJsonObject } from '../../../contract/json-object.ts';
import { TOKEN_SECRET_HEADER } from '../../loopback/loopback-endpoint.ts';
import type { EngineConfig } from './engine-config.ts';

/** One place where a configuration isn't what the application wrote. All three are shown to people: no secret is in them. */
export interface ConfigMismatch {
  /** The place as a dotted path. */
  readonly key: string;
  readonly expected: string;
  readonly actual: string;
}

/** How a mismatch shows that there is no value. */
export const ABSENT_VALUE = 'undefined';

export function describeMismatches(mismatches: readonly ConfigMismatch[]): string {
  return mismatches
    .map(({ key, expected, actual }) => `${key} expected ${expected} but the engine reports ${actual}`)
    .join('; ');
}

/** Stands wherever a secret was. */
export const REDACTED = '<redacted>';
/** Members that are hidden whatever they hold. */
const SECRET_HEADERS: ReadonlySet<string> = new Set([
  'authorization',
  'proxy-authorization',
  'cookie',
  TOKEN_SECRET_HEADER,
]);
/** Far more than any configuration has. Each level takes a nested call, and those are limited. */
const MAX_LEVELS = 100;
const TOO_DEEP = '<nested too deeply>';

export function secretsOf({ mcp }: EngineConfig, extra: readonly string[]): readonly string[] {
  const headers = Object.values(mcp).flatMap((server) => Object.values(server.headers));
  return [...headers, ...extra].filter((secret) => secret !== '');
}

/** Gives the function that shows a value of any origin as JSON, without the secrets. */
export function hiding(secrets: readonly string[]): (value: unknown) => string {
  return (value) => {
    const shown = isTooDeep(value) ? TOO_DEEP : maskedByName(value);
    return withoutSecrets(JSON.stringify(shown) ?? ABSENT_VALUE, secrets);
  };
}

function maskedByName(value: unknown, name = ''): unknown {
  if (SECRET_HEADERS.has(name.toLowerCase())) return REDACTED;
  if (Array.isArray(value)) return value.map((element) => maskedByName(element));
  if (!isJsonObject(value)) return value;
  return Object.fromEntries(Object.entries(value).map(([key, member]) => [key, maskedByName(member, key)]));
}

export function withoutSecrets(text: string, secrets: readonly string[]): string {
  return secrets.reduce((shown, secret) => shown.replaceAll(secret, REDACTED), text);
}

/** A value that could not be written out again. */
export function isTooDeep(value: unknown, levels = MAX_LEVELS): boolean {
  if (typeof value !== 'object' || value === null) return false;
  return levels === 0 || Object.values(value).some((member) => isTooDeep(member, levels - 1));
}
