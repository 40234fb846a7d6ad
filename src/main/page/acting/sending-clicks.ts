/*
 * Looks through planned cursor steps for a click that would submit a form, without pressing
 * anything. Each click's target is resolved to an element, then to the control around it, and the
 * search stops at the first match. Targets are resolved against the page as it stands at the call,
 * so what earlier steps would change is not taken into account.
 */
import { elementAtPoint } from '../../../cursor/spirit/box-of.ts';
import type { CursorStep } from '../../../shared/cursor-step.ts';
import { markedElement } from '../forms/marks.ts';
import { controlName } from '../forms/texts-around.ts';

const NAME_CHARS = 40;

/** The first click that would send a form: that press stays with the person. */
export function findSendingClick(steps: readonly CursorStep[]): { i: number; name: string } | null {
  // The index returned is the position among all steps, not among clicks: type, click on submit
  // gives i = 1.
  for (const [i, { primitive, target }] of steps.entries()) {
    const element = primitive === 'click' ? elementAt(target) : null;
    if (element && sendsForm(element)) return { i, name: controlName(element, NAME_CHARS) };
  }
  return null;
}

function elementAt(target: unknown): Element | null {
  // A mark wins over coordinates when both are given. A missing target, or one with neither, gives
  // null and the step counts as harmless to the form.
  const { pax, x, y } = (target ?? {}) as { pax?: unknown; x?: unknown; y?: unknown };
  if (typeof pax === 'string') return markedElement(pax);
  return typeof x === 'number' && typeof y === 'number' ? elementAtPoint(x, y) : null;
}

function sendsForm(element: Element): boolean {
  // The target may be an icon or a span inside the button, so the search climbs to the control.
  const control = element.closest<HTMLButtonElement | HTMLInputElement>('button, input');
  if (!control?.form) return false;
  // Reads the type property, not the attribute: a button in a form with no type attribute reports
  // 'submit' and is caught.
  return control.type === 'submit' || (control.localName === 'input' && control.type === 'image');
}
