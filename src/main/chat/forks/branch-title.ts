const ENGINE_FORK = /\s*\(fork #(\d+)\)\s*$/;
const BRANCH = /\s*\(ветка #(\d+)\)$/;

/**
 * What a copied chat is called in place of the engine's title, counted on from the titles that are taken. Null when the
 * engine hasn't numbered it.
 */
export function branchTitle(title: string, taken: readonly string[]): string | null {
  const fork = ENGINE_FORK.exec(title);
  if (!fork) return null;
  const forked = title.slice(0, fork.index);
  const branch = readBranch(forked);
  const { base, number } = branch ?? { base: forked, number: Number(fork[1]) - 1 };
  const numbers = taken.map((other) => branchNumber(other, base) ?? 0);
  return `${base} (ветка #${Math.max(number, ...numbers) + 1})`;
}

function branchNumber(title: string, base: string): number | null {
  const branch = readBranch(title);
  return branch?.base === base ? branch.number : null;
}

function readBranch(title: string): { readonly base: string; readonly number: number } | null {
  const suffix = BRANCH.exec(title);
  return suffix && { base: title.slice(0, suffix.index), number: Number(suffix[1]) };
}
