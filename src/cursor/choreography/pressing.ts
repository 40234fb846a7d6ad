import { boxOf, elementAtPoint } from '../spirit/box-of.ts';
import { ease } from '../spirit/easing.ts';
import type { Pair } from '../spirit/spirit.ts';
import { isClearField } from './field-kinds.ts';
import { controlAt } from './former-state.ts';
import { pointsWithin } from './places.ts';
import { elementFor, type PhaseEvent, type StepRun } from './step-run.ts';
import { type Target, targetOf } from './step-target.ts';

/** How the cursor presses with the mouse. */

export function clickEvents(run: StepRun): { click: PhaseEvent } {
  return { click: { start: () => click(run) } };
}

function click(run: StepRun): void {
  const { stage, target, params } = run;
  if (params.dispatch === false) return;
  const element = target.element();
  if (!element) {
    const [x, y] = target.point();
    if (target.isPoint) stage.native({ op: 'click', x, y });
    else run.result = 'missed';
    return;
  }
  const control = controlAt(element);
  if (control) stage.fields.touch(control);
  const point = pressablePoint(element, target.point());
  const [x, y] = point ?? target.point();
  stage.hooks.spiritAt?.(Math.round(x), Math.round(y));
  const press = () => {
    if (element.isConnected) element.click();
  };
  // What lies over it must not be pressed in its place.
  if (params.dom || !point || !stage.native({ op: 'click', x, y }, press)) press();
}

/** Null where something else covers all of the element. */
export function pressablePoint(element: HTMLElement, ...preferred: readonly Pair[]): Pair | null {
  return [...preferred, ...pointsWithin(element)].find(([x, y]) => isHit(element, elementAtPoint(x, y))) ?? null;
}

function isHit(element: HTMLElement, hit: Element | null): boolean {
  if (!hit) return false;
  const labels = (element as Partial<HTMLInputElement>).labels ?? [];
  for (let at: Node | null = hit; at; at = at instanceof ShadowRoot ? at.host : at.parentNode)
    if (at === element || [...labels].includes(at as HTMLLabelElement)) return true;
  if (isClearField(element) && element.parentElement?.parentElement?.contains(hit)) return true;
  // Such an element lets the press through to the one around it.
  return hit.contains(element) && getComputedStyle(element).pointerEvents === 'none';
}

/** Where an element has gone, the mouse must not press whatever the cursor happens to be over. */
const hasPlace = (run: StepRun, target: Target) => target.isPoint || elementFor(run, target) !== null;

/** Time between two moves of the mouse, in seconds of the cursor. */
const MOVE_SECONDS = 0.03;

export function dragEvents(run: StepRun): Record<'dragStart' | 'dragMove' | 'dragEnd', PhaseEvent> {
  const { stage, target, params } = run;
  const { spirit, hooks } = stage;
  let isHeld = false;
  let from: Pair = [0, 0];
  let to: Pair = [0, 0];
  let at: Pair = [0, 0];
  let moved = 0;
  const move = (point: Pair) => {
    at = [Math.round(point[0]), Math.round(point[1])];
    stage.native({ op: 'move', x: at[0], y: at[1] });
  };
  return {
    dragStart: {
      start() {
        const goal = params.to ? targetOf(params.to, spirit, hooks) : target;
        isHeld = hasPlace(run, target) && hasPlace(run, goal);
        if (!isHeld) return;
        from = at = target.point();
        to = goal.point();
        stage.hold(
          () => stage.native({ op: 'down', x: from[0], y: from[1] }),
          () => stage.native({ op: 'up', x: at[0], y: at[1] }),
        );
      },
    },
    dragMove: {
      frame(part) {
        if (!isHeld) return;
        const way = ease(part);
        const point: Pair = [from[0] + (to[0] - from[0]) * way, from[1] + (to[1] - from[1]) * way];
        spirit.tgt = point;
        if (spirit.time - moved < MOVE_SECONDS) return;
        moved = spirit.time;
        move(point);
      },
    },
    dragEnd: {
      start() {
        if (!isHeld) return;
        spirit.tgt = to;
        move(to);
        stage.letGo();
      },
    },
  };
}

export function holdEvents(run: StepRun): Record<'press' | 'release', PhaseEvent> {
  const { stage, target } = run;
  return {
    press: {
      start() {
        if (!hasPlace(run, target)) return;
        const element = target.element();
        const free = element && pressablePoint(element, target.point());
        const [x, y] = free ?? target.point();
        const tell = (event: string) =>
          element?.dispatchEvent(new PointerEvent(event, { bubbles: true, clientX: x, clientY: y }));
        let isNative = false;
        stage.hold(
          () => {
            // What lies over it must not be pressed in its place.
            isNative = (free !== null || !element) && stage.native({ op: 'down', x, y });
            if (!isNative) tell('pointerdown');
          },
          () => {
            if (isNative) stage.native({ op: 'up', x, y });
            else tell('pointerup');
          },
        );
      },
    },
    release: { start: () => stage.letGo() },
  };
}

/** From the corner of the element, as a person would press into the beginning of a text. */
export function textStart(element: Element): Pair {
  const { x, y, width, height } = boxOf(element);
  return [x + Math.min(30, width / 2), y + Math.min(20, height / 2)];
}
