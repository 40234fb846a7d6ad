/**
 * Ranks version texts by their three numbers, then by their pre-release identifiers.
 * `compareVersions` parses both sides and lets `comparePre` decide only when the numbers are
 * equal; build data after a plus is matched but not kept.
 */
const VERSION = /^(\d+)\.(\d+)\.(\d+)(?:-([0-9A-Za-z.-]+))?(?:\+.*)?$/s;

export interface ParsedVersion {
  readonly core: readonly number[];
  /** Identifiers of a pre-release, none for a release. */
  readonly pre: readonly string[];
}

export function parseVersion(text: string): ParsedVersion | null {
  const match = VERSION.exec(text.trim());
  if (!match) return null;
  const [, major, minor, patch, pre] = match;
  return { core: [major, minor, patch].map(Number), pre: pre?.split('.') ?? [] };
}

export type Order = -1 | 0 | 1;

/** The order of semantic versioning; null when either text is no version. */
export function compareVersions(a: string, b: string): Order | null {
  const left = parseVersion(a);
  const right = parseVersion(b);
  if (!left || !right) return null;
  const core = left.core.map((number, place) => compare(number, right.core[place]!)).find((order) => order !== 0);
  return core ?? comparePre(left.pre, right.pre);
}

export function comparePre(left: readonly string[], right: readonly string[]): Order {
  // An empty list is a release and outranks any pre-release, hence the swapped lengths: [] against
  // ['beta', '2'] gives compare(2, 0), which is 1.
  if (left.length === 0 || right.length === 0) return compare(right.length, left.length);
  const shared = left.slice(0, right.length);
  const decisive = shared.map((part, place) => compareParts(part, right[place]!)).find((order) => order !== 0);
  // Where all shared identifiers are equal, the longer list wins: beta.1 is above beta.
  return decisive ?? compare(left.length, right.length);
}

function compareParts(left: string, right: string): Order {
  const [leftIsNumber, rightIsNumber] = [left, right].map((part) => /^\d+$/.test(part));
  if (leftIsNumber && rightIsNumber) return compare(Number(left), Number(right));
  // A number ranks below text, and an empty identifier counts as text.
  if (leftIsNumber !== rightIsNumber) return leftIsNumber ? -1 : 1;
  return compare(left, right);
}

function compare<Value extends string | number>(left: Value, right: Value): Order {
  if (left === right) return 0;
  return left < right ? -1 : 1;
}
