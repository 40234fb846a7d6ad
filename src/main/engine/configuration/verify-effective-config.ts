/*
 * Walks the configuration that the engine reports, section by section, and gathers what departs
 * from the expected one. The generators yield raw values, and only `verifyEffectiveConfig` hides
 * the secrets in them, so what they yield must not be shown or logged directly. An answer that is
 * no object, or is nested too deeply, is turned down before the comparing starts. Most comparisons
 * go through JSON text, which makes the order of members count.
 */
import { pathToFileURL } from 'node:url';
import { asJsonObject, isJsonObject, type JsonObject } from '../../../contract/json-object.ts';
import { type ConfigMismatch, hiding, isTooDeep, REDACTED, secretsOf, withoutSecrets } from './config-mismatch.ts';
import type { EngineAgent, EngineConfig, PermissionTable, ToolServer } from './engine-config.ts';
import { ENGINE_PROVIDER_ID } from './engine-models.ts';

/** Agent members that the engine reports as empty records of its own accord. */
const ENGINE_FILLED_AGENT_KEYS = ['options', 'permission'];

/** The values as they are: whoever shows them hides the secrets. */
interface Difference {
  readonly key: string;
  readonly expected: unknown;
  readonly actual: unknown;
}

/**
 * Compares what the engine would do in a folder with what was written. The answer may hold anything that somebody put
 * into that folder. Permissions that aren't ours are the engine's own affair: at its start, unless they undo a denial of
 * ours; later, as it has started with them. `atStart` is what it has reported then.
 */
export function verifyEffectiveConfig(
  expected: EngineConfig,
  effective: unknown,
  extraSecrets: readonly string[],
  atStart?: unknown,
): readonly ConfigMismatch[] {
  const secrets = secretsOf(expected, extraSecrets);
  const show = hiding(secrets);
  // Has to come before the comparing: `sameJson` and `holds` serialise recursively, and deep
  // enough nesting would make `JSON.stringify` throw.
  if (!isJsonObject(effective) || isTooDeep(effective)) {
    return [{ key: 'config', expected: 'an object', actual: show(effective) }];
  }
  // The key is cleaned as well as the values, since names of foreign permissions come out of the
  // answer and may hold a secret.
  return Array.from(differences(expected, effective, atStart), ({ key, ...values }) => ({
    key: withoutSecrets(key, secrets),
    expected: show(values.expected),
    actual: show(values.actual),
  }));
}

function* differences(expected: EngineConfig, effective: JsonObject, atStart: unknown): Generator<Difference> {
  if (effective.share !== expected.share) yield { key: 'share', expected: expected.share, actual: effective.share };
  // `null` means that there is no earlier report and selects the rule for the start. With an
  // earlier report that had no permissions, each foreign allowance found now counts as new.
  yield* permissionDifferences(
    expected.permission,
    asJsonObject(effective.permission),
    atStart === undefined ? null : asJsonObject(asJsonObject(atStart).permission),
  );

  const { baseURL } = expected.provider[ENGINE_PROVIDER_ID].options;
  const provider = asJsonObject(asJsonObject(effective.provider)[ENGINE_PROVIDER_ID]);
  const reportedURL = asJsonObject(provider.options).baseURL;
  if (reportedURL !== baseURL) {
    yield { key: `provider.${ENGINE_PROVIDER_ID}.baseURL`, expected: baseURL, actual: reportedURL };
  }
  if (!samePlugins(expected.plugin, effective.plugin)) {
    yield { key: 'plugin', expected: expected.plugin, actual: effective.plugin };
  }
  yield* serverDifferences(expected.mcp, asJsonObject(effective.mcp));

  if (effective.default_agent !== expected.default_agent) {
    yield { key: 'default_agent', expected: expected.default_agent, actual: effective.default_agent };
  }
  yield* agentDifferences(expected.agent, asJsonObject(effective.agent));

  const { experimental } = effective;
  if (!sameJson(experimental, expected.experimental)) {
    yield { key: 'experimental', expected: expected.experimental, actual: experimental };
  }
  // Nothing is ever written for these three, so absent, `null` and `{}` pass, and anything else is
  // a difference.
  for (const key of ['mode', 'command', 'tool_output']) {
    const actual = effective[key] ?? {};
    if (!sameJson(actual, {})) yield { key, expected: {}, actual };
  }
  // A report without paths passes; once there are some, they must agree in content and order.
  const skillPaths = asJsonObject(effective.skills).paths;
  if (skillPaths !== undefined && !sameJson(skillPaths, expected.skills.paths)) {
    yield { key: 'skills.paths', expected: expected.skills.paths, actual: skillPaths };
  }
  // Both defaults make an absent list equal to an empty one.
  const { instructions = [] } = expected;
  const { instructions: reportedInstructions = [] } = effective;
  if (!sameJson(reportedInstructions, instructions)) {
    yield { key: 'instructions', expected: instructions, actual: effective.instructions };
  }
}

/**
 * Our own permissions must come back exactly. Foreign ones matter only if they allow something,
 * and then by the rule that `atStart` selects.
 */
function* permissionDifferences(
  expected: PermissionTable,
  effective: JsonObject,
  atStart: JsonObject | null,
): Generator<Difference> {
  for (const [name, value] of Object.entries(expected)) {
    if (!sameJson(effective[name], value)) {
      yield { key: `permission.${name}`, expected: value, actual: effective[name] };
    }
  }
  const names = Object.keys(effective);
  for (const [place, name] of names.entries()) {
    if (Object.hasOwn(expected, name) || !holds(effective[name], 'allow')) continue;
    // Only names before this one are searched, because a later rule wins. With `bash` denied by
    // us, a foreign `b*` that allows counts if it stands after `bash`, but not if it stands before
    // it.
    const counts = atStart
      ? !sameJson(effective[name], atStart[name])
      : names.slice(0, place).some((earlier) => holds(expected[earlier], 'deny') && undoes(name, earlier));
    if (counts) yield { key: `permission.${name}`, expected: undefined, actual: effective[name] };
  }
}

/**
 * The array keeps `JSON.stringify` from returning undefined for a missing rule, which becomes
 * `[null]`. The quoted word is found at any depth, so both `"deny"` and `{"*":"deny"}` hold a
 * denial.
 */
const holds = (rules: unknown, action: string) => JSON.stringify([rules]).includes(`"${action}"`);

/**
 * Of two that fit, the later one wins. But "*" is what an engine goes by where nobody has said anything, wherever it
 * reports it.
 */
function undoes(pattern: string, name: string): boolean {
  // Escaping comes first and spares `*` and `?`; done later, it would also escape the dots put in
  // for them. `my.tool_*` ends up as `^my\.tool_.*$`, which matches `my.tool_x` but not
  // `myxtool_x`.
  const literals = pattern.replace(/[\\^$.+()[\]{}|]/g, '\\$&');
  return pattern !== '*' && new RegExp(`^${literals.replaceAll('*', '.*').replaceAll('?', '.')}$`, 'is').test(name);
}

/** The engine reports a plugin by its path or as a `file:` address. */
function samePlugins(expected: readonly string[], effective: unknown): boolean {
  // The order of plugins counts, and the length is compared because `every` looks only at the
  // expected ones and would miss an extra one at the end.
  return (
    Array.isArray(effective) &&
    effective.length === expected.length &&
    expected.every((path, at) => effective[at] === path || effective[at] === pathToFileURL(path).href)
  );
}

function* serverDifferences(
  expected: Readonly<Record<string, ToolServer>>,
  effective: JsonObject,
): Generator<Difference> {
  // Tells of foreign servers only; an expected one that is missing turns up in the loop below.
  if (namesOnlyIn(effective, expected).length > 0) {
    yield { key: 'mcp', expected: Object.keys(expected), actual: Object.keys(effective) };
  }
  for (const [name, server] of Object.entries(expected)) {
    const reported = effective[name];
    if (!isJsonObject(reported)) {
      yield { key: `mcp.${name}`, expected: server, actual: reported };
      continue;
    }
    // Compared with `!==`, so a member absent on both sides passes, while an object under one of
    // these names differs even if its content is the same.
    for (const member of ['type', 'url', 'enabled', 'oauth', 'timeout'] as const) {
      if (reported[member] !== server[member]) {
        yield { key: `mcp.${name}.${member}`, expected: server[member], actual: reported[member] };
      }
    }
    const headers = asJsonObject(reported.headers);
    for (const [header, value] of Object.entries(server.headers)) {
      if (headers[header] !== value) {
        // Blanked here and not left to `show`, so that the value of a header stays out of the
        // result even where it isn't among the known secrets.
        yield { key: `mcp.${name}.headers.${header}`, expected: REDACTED, actual: REDACTED };
      }
    }
    if (namesOnlyIn(headers, server.headers).length > 0) {
      yield { key: `mcp.${name}.headers`, expected: Object.keys(server.headers), actual: Object.keys(headers) };
    }
  }
}

function* agentDifferences(
  expected: Readonly<Record<string, EngineAgent>>,
  effective: JsonObject,
): Generator<Difference> {
  const foreign = namesOnlyIn(effective, expected);
  if (foreign.length > 0) yield { key: 'agent', expected: Object.keys(expected), actual: foreign };
  for (const [name, agent] of Object.entries(expected)) {
    const key = `agent.${name}`;
    const reported = effective[name];
    if (!isJsonObject(reported)) yield { key, expected: Object.keys(agent), actual: 'missing' };
    else {
      // Only the names of the differing members are passed on, not their values.
      const differing = differingMembers({ ...agent }, reported);
      if (differing.length > 0) yield { key, expected: Object.keys(agent), actual: differing };
    }
  }
}

function differingMembers(expected: JsonObject, reported: JsonObject): readonly string[] {
  // An empty record is forgiven only where we wrote no such member; if we did, it is compared like
  // the others.
  const filledByEngine = (name: string) =>
    ENGINE_FILLED_AGENT_KEYS.includes(name) && !Object.hasOwn(expected, name) && sameJson(reported[name], {});
  const names = new Set([...Object.keys(expected), ...Object.keys(reported)]);
  // The checks for presence are needed besides `sameJson`, which takes a member set to undefined
  // and an absent one for equal.
  return [...names].filter(
    (name) =>
      !filledByEngine(name) &&
      (!Object.hasOwn(expected, name) || !Object.hasOwn(reported, name) || !sameJson(expected[name], reported[name])),
  );
}

/**
 * `Object.hasOwn` keeps an inherited name such as `constructor` from passing as expected.
 */
function namesOnlyIn(effective: object, expected: object): readonly string[] {
  return Object.keys(effective).filter((name) => !Object.hasOwn(expected, name));
}

/**
 * The order of members counts: `{"a":1,"b":2}` and `{"b":2,"a":1}` differ. In tables of patterns
 * that is wanted, as the last match wins there. Two undefined values are equal.
 */
function sameJson(one: unknown, other: unknown): boolean {
  return JSON.stringify(one) === JSON.stringify(other);
}
