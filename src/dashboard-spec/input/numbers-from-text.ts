import type { ZodError, ZodType, z } from 'zod';
import { issuePath } from '../spec-errors.ts';

const ROUNDS = 3;

/** Checks a value, and reads numbers that were written as text where the schema wants numbers. */
export function numbersFromText<Schema extends ZodType>(schema: Schema, input: unknown) {
  let result: z.ZodSafeParseResult<z.output<Schema>> = schema.safeParse(input);
  const repaired: string[] = [];
  if (typeof input !== 'object' || input === null) return { result, repaired };
  const checked = { input };
  const copies = new Set<unknown>();
  for (let round = 0; round < ROUNDS && !result.success; round += 1) {
    const before = repaired.length;
    for (const path of missedNumbers(result.error.issues)) {
      const holder = holderAt(checked, ['input', ...path], copies);
      const key = path.at(-1)!;
      const written = holder && Object.hasOwn(holder, key) ? holder[key] : null;
      const number = typeof written === 'string' ? numberOf(written) : null;
      if (!holder || number === null) continue;
      holder[key] = number;
      repaired.push(
        `${issuePath(path)}: the number was written as text ${JSON.stringify(written)}; read it as ${number}`,
      );
    }
    if (repaired.length === before) break;
    result = schema.safeParse(checked.input);
  }
  return { result, repaired };
}

type Path = readonly PropertyKey[];
type Issue = ZodError['issues'][number];

/** Where a number was expected, in all alternatives of a choice. */
function missedNumbers(issues: readonly Issue[], place: Path = []): readonly Path[] {
  return issues.flatMap((issue) => {
    const path = [...place, ...issue.path];
    if (issue.code === 'invalid_union') return issue.errors.flatMap((errors) => missedNumbers(errors, path));
    return issue.code === 'invalid_type' && issue.expected === 'number' && path.length > 0 ? [path] : [];
  });
}

type Holder = Record<PropertyKey, unknown>;

/** What the last key of a path stands in, for changing: all on the way there is copied, and only once. */
function holderAt(root: Holder, path: Path, copies: Set<unknown>): Holder | null {
  let holder = root;
  for (const key of path.slice(0, -1)) {
    const child = Object.hasOwn(holder, key) ? holder[key] : null;
    if (typeof child !== 'object' || child === null) return null;
    const copy = copies.has(child) ? child : Array.isArray(child) ? [...child] : { ...child };
    copies.add(copy);
    holder[key] = copy;
    holder = copy as Holder;
  }
  return holder;
}

/** A decimal comma and spaces between the digits are how people write. */
function numberOf(text: string): number | null {
  const digits = text.replaceAll(/\s/g, '');
  if (!/^[+-]?\d+(?:[.,]\d+)?$/.test(digits)) return null;
  const number = Number(digits.replace(',', '.'));
  return Number.isFinite(number) ? number : null;
}
