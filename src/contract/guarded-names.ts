/** Files in which the agent engine would look for its own rules. */
export const ENGINE_RULE_FILES = ['opencode.json', 'opencode.jsonc', 'opencode.json5'];
export const ENGINE_RULE_DIRECTORY = '.opencode';
export const ENGINE_INSTRUCTION_FILES = ['agents.md', 'claude.md', 'context.md'];

// No file system has longer names, and composing one made of accents alone could take seconds.
const COMPOSED_MAX_LENGTH = 4096;
const composed = (name: string) => (name.length > COMPOSED_MAX_LENGTH ? name : name.normalize('NFC'));

/** File systems that ignore case differ in how they do it, so a guarded name is one that any of these makes equal. */
export const FOLDS: readonly ((name: string) => string)[] = [
  (name) => composed(name).toLowerCase(),
  (name) => composed(name).toUpperCase(),
  (name) => composed(name).toLowerCase().toUpperCase(),
];

export function sameGuardedName(one: string, other: string): boolean {
  return FOLDS.some((fold) => fold(one) === fold(other));
}

export function isGuardedName(name: string, names: readonly string[]): boolean {
  return names.some((guarded) => sameGuardedName(name, guarded));
}

export function hasGuardedSuffix(name: string, suffixes: readonly string[]): boolean {
  return FOLDS.some((fold) => suffixes.some((suffix) => fold(name).endsWith(fold(suffix))));
}

// Each takes one segment of a path.
export const isEngineRuleFile = (name: string) => isGuardedName(name, ENGINE_RULE_FILES);
export const isEngineInstructionFile = (name: string) => isGuardedName(name, ENGINE_INSTRUCTION_FILES);
export const isEngineRuleDirectory = (name: string) => sameGuardedName(name, ENGINE_RULE_DIRECTORY);
