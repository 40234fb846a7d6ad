import { ELEMENT_NUMBER } from '../../shared/cursor-step.ts';
import { boxOf } from '../spirit/box-of.ts';
import type { Pair, PointOf, Spirit } from '../spirit/spirit.ts';
import type { CursorHooks } from './cursor-hooks.ts';
import { isTickable } from './field-kinds.ts';

/** What a step acts on, looked up anew whenever it is asked for: pages move and rebuild what they show. */
export interface Target {
  readonly element: () => HTMLElement | null;
  readonly point: PointOf;
  /** A place of the page, whatever stands there. */
  readonly isPoint: boolean;
  readonly isNamed: boolean;
  /** The part of a longer text that was asked for. */
  readonly part: string | null;
}

interface Spec {
  readonly node?: unknown;
  readonly ref?: unknown;
  readonly pax?: unknown;
  readonly sel?: unknown;
  readonly text?: unknown;
  readonly exact?: unknown;
  readonly x?: unknown;
  readonly y?: unknown;
  readonly fx?: unknown;
  readonly fy?: unknown;
  readonly anchor?: readonly [number, number];
  readonly offset?: readonly [number, number];
}

function specOf(target: unknown): Spec {
  if (target instanceof Node) return { node: target };
  const spec: Spec = typeof target === 'string' ? { sel: target } : ((target ?? {}) as Spec);
  return !spec.ref && typeof spec.sel === 'string' && ELEMENT_NUMBER.test(spec.sel) ? { ...spec, ref: spec.sel } : spec;
}

const isNumber = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value);

export function targetOf(target: unknown, spirit: Spirit, hooks: CursorHooks): Target {
  const spec = specOf(target);
  const isPoint = isNumber(spec.x) || isNumber(spec.fx);
  const isNamed = [spec.node, spec.ref, spec.pax, spec.sel, spec.text].some(Boolean);
  const element = finder(spec, hooks) as () => HTMLElement | null;
  let last: Pair | null = null;
  return {
    element,
    isPoint,
    isNamed,
    part: typeof spec.text === 'string' && spec.exact === false ? spec.text.trim() : null,
    point() {
      if (isNumber(spec.x)) return [spec.x, isNumber(spec.y) ? spec.y : 0];
      if (isNumber(spec.fx)) return [spec.fx * spirit.W, (isNumber(spec.fy) ? spec.fy : 0) * spirit.H];
      const found = element();
      // A press may have closed the window in which it stood: what isn't drawn is nowhere.
      if (found && (!last || isDrawn(found))) last = middleOf(found, spec);
      return last ?? (isNamed ? [spirit.head.x, spirit.head.y] : [spirit.W / 2, spirit.H / 2]);
    },
  };
}

function finder(spec: Spec, hooks: CursorHooks): () => Element | null {
  if (spec.node) return () => spec.node as Element;
  if (spec.ref) return () => hooks.byRef?.(String(spec.ref)) ?? null;
  if (spec.pax) return () => hooks.byPax?.(String(spec.pax)) ?? null;
  if (spec.sel) return () => firstMatch(String(spec.sel));
  if (!spec.text) return () => null;
  const wanted = { text: String(spec.text), exact: spec.exact !== false };
  let found: Element | null = null;
  return () => {
    if (!found?.isConnected) found = hooks.textEl?.(wanted) ?? null;
    return found;
  };
}

function firstMatch(selector: string): Element | null {
  try {
    return document.querySelector(selector);
  } catch {
    return null;
  }
}

function middleOf(element: Element, { anchor = [0.5, 0.5], offset = [0, 0] }: Spec): Pair {
  const { x, y, width, height } = boxOf(drawnPartOf(element));
  return [x + width * anchor[0] + offset[0], y + height * anchor[1] + offset[1]];
}

export const isDrawn = (element: Element) => drawnPartOf(element).getClientRects().length > 0;

/** Sites hide a box to tick and draw its label. A clear field takes its presses itself, over what it shows. */
function drawnPartOf(element: Element): Element {
  const label = (element as Partial<HTMLInputElement>).labels?.[0];
  if (!label) return element;
  const { width, height } = element.getBoundingClientRect();
  const isClear = isTickable(element) && Number(getComputedStyle(element).opacity) < 0.05;
  return width < 4 || height < 4 || isClear ? label : element;
}
