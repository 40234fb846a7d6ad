import type { Cell } from '../slices/slice-results.ts';
import { isOtherBucket, isTotalLabel } from './chart-labels.ts';

const HIERARCHY_SEPARATOR = '.';
const MIN_HIERARCHY_LABELS = 3;
/** So many of the labels have to be codes with a parent. */
const HIERARCHY_SHARE = 0.5;
/** No classifier goes that deep; whoever climbs from code to code needs an end. */
const MAX_CODE_SEGMENTS = 20;

/** The levels of a code such as 01.11.12. */
export function codeSegments(label: Cell): readonly string[] | undefined {
  const text = String(label).trim();
  const segments = text.split(HIERARCHY_SEPARATOR, MAX_CODE_SEGMENTS + 1);
  const isCode =
    segments.length <= MAX_CODE_SEGMENTS &&
    /\p{N}/u.test(text) &&
    segments.every((segment) => /^[\p{L}\p{N}]+$/u.test(segment));
  return isCode ? segments : undefined;
}

export function codeParent(label: Cell): string | undefined {
  const segments = codeSegments(label);
  return segments && segments.length > 1 ? segments.slice(0, -1).join(HIERARCHY_SEPARATOR) : undefined;
}

/** The codes above a code, the nearest first. */
export function codeAncestors(label: Cell): string[] {
  const ancestors: string[] = [];
  for (let code = codeParent(label); code !== undefined; code = codeParent(code)) ancestors.push(code);
  return ancestors;
}

export const codeDepth = (labels: readonly Cell[]) =>
  labels.reduce<number>((depth, label) => Math.max(depth, codeSegments(label)?.length ?? 1), 1);

/** Whether labels are the codes of one classifier, with its levels among them. */
export function isHierarchicalCode(labels: readonly Cell[]): boolean {
  const named = labels.filter((label) => !isOtherBucket(label) && !isTotalLabel(label));
  const texts = new Set(named.map((label) => String(label).trim()));
  const parents = [...texts].map(codeParent).filter((parent) => parent !== undefined);
  if (texts.size < MIN_HIERARCHY_LABELS || parents.length < texts.size * HIERARCHY_SHARE) return false;
  if (new Set(parents).size === parents.length) return false;
  return parents.some((parent) => parent.includes(HIERARCHY_SEPARATOR) || texts.has(parent));
}
