import { parseCondition, type SliceExpression } from '../../../src/dashboard-spec/slices/slice-condition.ts';
import type { SliceResults } from '../../../src/dashboard-spec/slices/slice-results.ts';
import { resolveSliceRef } from '../../../src/dashboard-spec/slices/slice-targets.ts';
import { compareFilled } from './table.ts';

/** Null where it can't be told. */
type Value = number | string | boolean | null;
type Binary = Extract<SliceExpression, { readonly k: 'bin' }>;

/** Whether an insight's condition holds for what was computed; null when that can't be told. */
export function checkCondition(condition: string, slices: SliceResults['slices']): boolean | null {
  const parsed = parseCondition(condition);
  const value = parsed.ok ? evaluate(parsed.expr, slices) : null;
  return typeof value === 'boolean' ? value : null;
}

function evaluate(expression: SliceExpression, slices: SliceResults['slices']): Value {
  // A long "a and b and c…" is as deep on its left as it is long, so that side isn't recursed into.
  const operations: Binary[] = [];
  let node = expression;
  for (; node.k === 'bin'; node = node.l) operations.push(node);
  let value = evaluateOperand(node, slices);
  for (const { op, r } of operations.reverse()) value = OPERATIONS[op](value, evaluate(r, slices));
  return value;
}

function evaluateOperand(node: Exclude<SliceExpression, Binary>, slices: SliceResults['slices']): Value {
  if (node.k === 'num' || node.k === 'str') return node.v;
  if (node.k === 'ref') {
    const found = resolveSliceRef(node.ref, slices);
    return found.ok ? found.value : null;
  }
  const value = evaluate(node.e, slices);
  if (node.k === 'not') return typeof value === 'boolean' ? !value : null;
  return typeof value === 'number' ? -value : null;
}

/** Only numbers with numbers, and texts with texts. */
const comparing =
  (test: (difference: number) => boolean) =>
  (one: Value, other: Value): Value => {
    if (typeof one === 'number' && typeof other === 'number') return test(one - other);
    return typeof one === 'string' && typeof other === 'string' ? test(compareFilled(one, other)) : null;
  };
const calculating =
  (calculate: (one: number, other: number) => number) =>
  (one: Value, other: Value): Value => {
    const result = typeof one === 'number' && typeof other === 'number' ? calculate(one, other) : Number.NaN;
    return Number.isFinite(result) ? result : null;
  };
/** One side may settle it, whatever the other is. */
const joining =
  (settling: boolean) =>
  (one: Value, other: Value): Value => {
    if (one === settling || other === settling) return settling;
    return one === !settling && other === !settling ? !settling : null;
  };

const OPERATIONS: Readonly<Record<Binary['op'], (one: Value, other: Value) => Value>> = {
  or: joining(true),
  and: joining(false),
  '=': comparing((difference) => difference === 0),
  '!=': comparing((difference) => difference !== 0),
  '<': comparing((difference) => difference < 0),
  '<=': comparing((difference) => difference <= 0),
  '>': comparing((difference) => difference > 0),
  '>=': comparing((difference) => difference >= 0),
  '+': calculating((one, other) => one + other),
  '-': calculating((one, other) => one - other),
  '*': calculating((one, other) => one * other),
  '/': calculating((one, other) => one / other),
};
