/*
 * Registers the page commands used around an agent's act: they lend the cursor real input and take
 * it back, mark fields left to the person, and report on the page. `act.begin` puts its functions
 * into the hooks object that the cursor shares through a page global, and `act.end` removes them.
 * Requests for input go out through `native`, and a `native.failed` command brings back the number
 * of one that won't come. `sends` looks through planned steps without performing them.
 */
import { elementAtPoint } from '../../cursor/spirit/box-of.ts';
import type { CursorStep } from '../../shared/cursor-step.ts';
import { cutText } from '../../shared/cut-text.ts';
import { withoutFragment } from '../../shared/web-address.ts';
import type { PageRuntime } from '../commands/page-commands.ts';
import { controlName } from '../forms/field-surroundings.ts';
import { markedElement, markedElements } from '../forms/marks.ts';
import { definePageGlobal, pageGlobal } from '../runtime/page-globals.ts';
import { renderedText } from '../seeing/clean-text.ts';
import { styleOf } from '../seeing/seen-element.ts';
import { createNativeInput, typeByValue } from './native-input.ts';

/** Gives the cursor real input while the agent acts, and answers what must be known around an act. */
export function actPart(runtime: PageRuntime): void {
  // A second run in the same page stops here; otherwise the commands would be registered again,
  // with a new count of requests and no memory of the earlier fallbacks.
  if (pageGlobal('__orvantaActs')) return;
  definePageGlobal('__orvantaActs', true);
  const { native, fail } = createNativeInput(runtime);

  runtime.command('act.begin', () => {
    const hub = pageGlobal('__orvantaSpirit');
    if (!hub) return 'absent';
    // Written into the existing object, not a new one, so whoever already holds `hooks` sees the
    // change.
    Object.assign(hub.hooks, { native, mainType: typeByValue });
    Object.assign(hub.engine(), { nativeFailed: false, mainOff: false });
    return 'ok';
  });
  runtime.command('act.end', () => {
    const hooks = pageGlobal('__orvantaSpirit')?.hooks;
    // Deleted rather than emptied, so the object ends without these keys; without a cursor both
    // lines do nothing.
    delete hooks?.native;
    delete hooks?.mainType;
    return 'ok';
  });
  runtime.command('native.failed', ({ id }) => {
    // Fallbacks are kept under numbers, so an id that came as the text "2" would find nothing
    // unconverted.
    fail(Number(id));
    return 'ok';
  });
  runtime.command('blur', () => {
    const focused = document.activeElement;
    // The body is what the document reports when no element has focus, and null is possible too.
    if (focused !== document.body) (focused as HTMLElement | null)?.blur();
    return 'ok';
  });
  runtime.command('markSkipped', ({ ids, why }) => {
    for (const mark of ids) {
      const element = pageGlobal('OrvantaForm')?.byPax(mark);
      element?.setAttribute('data-spirit', 'skipped');
      element?.setAttribute('data-orvanta-why', why);
    }
    return 'ok';
  });
  runtime.command('sends', ({ steps }) => findSendingClick(steps));
  runtime.command('spirit.clock', () => ({
    now: performance.now(),
    t0: pageGlobal('__orvantaSpirit')?.engine().t0 ?? null,
  }));
  runtime.command('pageKey', () => ({
    url: withoutFragment(location.href),
    title: document.title,
    head: pageHeading(),
  }));
}

/** Once the person has decided about the form, nothing of it waits for them. */
export function forgetSkipped(): void {
  for (const field of markedElements('[data-spirit="skipped"]')) {
    field.removeAttribute('data-spirit');
    field.removeAttribute('data-orvanta-why');
  }
}

const NAME_CHARS = 40;

/** The first click that would send a form: that press stays with the person. */
function findSendingClick(steps: readonly CursorStep[]): { i: number; name: string } | null {
  for (const [i, { primitive, target }] of steps.entries()) {
    // Steps other than clicks are skipped, but still count in the index: a type step followed by a
    // sending click gives `i: 1`.
    const element = primitive === 'click' ? elementAt(target) : null;
    if (element && sendsForm(element)) return { i, name: controlName(element, NAME_CHARS) };
  }
  return null;
}

function elementAt(target: unknown): Element | null {
  // A missing target becomes an empty object, so it ends as null instead of throwing.
  const { pax, x, y } = (target ?? {}) as { pax?: unknown; x?: unknown; y?: unknown };
  // A mark wins over coordinates, which aren't tried even if the mark finds nothing.
  if (typeof pax === 'string') return markedElement(pax);
  return typeof x === 'number' && typeof y === 'number' ? elementAtPoint(x, y) : null;
}

function sendsForm(element: Element): boolean {
  // The target may be something inside the button, such as bold text, so the search climbs to the
  // control.
  const control = element.closest<HTMLButtonElement | HTMLInputElement>('button, input');
  // `form` also covers a control outside the form's tags that names it by its `form` attribute.
  if (!control?.form) return false;
  // A button without a `type` reports "submit", as HTML defines, so it counts as sending.
  return control.type === 'submit' || (control.localName === 'input' && control.type === 'image');
}

const HEADING_CHARS = 120;

function pageHeading(): string {
  for (const heading of document.querySelectorAll('h1')) {
    const { width, height } = heading.getBoundingClientRect();
    const { visibility, opacity } = styleOf(heading);
    // The first heading that passes decides the answer. An opacity of exactly 0.05 still counts as
    // hidden, and one with `display: none` fails by its empty box.
    if (width > 0 && height > 0 && visibility !== 'hidden' && Number(opacity) > 0.05)
      return cutText(renderedText(heading), HEADING_CHARS);
  }
  return '';
}
