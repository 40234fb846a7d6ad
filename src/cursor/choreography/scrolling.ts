import { boxOf } from '../spirit/box-of.ts';
import { clamp, ease } from '../spirit/easing.ts';
import type { SpiritStep } from '../spirit/spirit.ts';
import { flight } from './flight.ts';
import { pageScroller, thumbPoint } from './places.ts';
import type { PhaseEvent, StepRun } from './step-run.ts';

/** Sites that scroll smoothly by themselves would lag behind. */
const scrollTo = (scroller: Element, top: number) => scroller.scrollTo({ top, behavior: 'instant' });

export function scrollEvents({ target, params }: StepRun): { scroll: PhaseEvent } {
  let from = 0;
  let to = 0;
  const scroller = () => target.element() ?? pageScroller();
  return {
    scroll: {
      start() {
        const { scrollTop, scrollHeight, clientHeight } = scroller();
        from = scrollTop;
        to = clamp(params.y ?? from + (params.by ?? 600), 0, scrollHeight - clientHeight);
      },
      frame: (part) => scrollTo(scroller(), from + (to - from) * ease(part)),
    },
  };
}

/** Brings the target of a step into comfortable view, as a person would: by the page's own scroll bar. */
export function revealSteps({ stage, target, series }: StepRun, isReduced: boolean): SpiritStep[] {
  const { spirit } = stage;
  const page = pageScroller();
  const thumb = () => thumbPoint(page);
  let plan: { readonly from: number; readonly to: number; readonly dur: number } | null = null;
  const stay = (label: string, durOf: (seconds: number) => number, scroll?: (part: number) => void): SpiritStep => {
    const step: SpiritStep = {
      label,
      dur: 0,
      lead: 0.35,
      start() {
        if (!plan) return;
        step.dur = durOf(plan.dur);
        spirit.grip = 9;
      },
      fn(part) {
        if (!plan) return;
        scroll?.(part);
        spirit.tgt = thumb();
        spirit.Rt = spirit.small;
      },
      end: () => scroll?.(1),
    };
    return step;
  };
  const grab = flight(spirit, {
    label: 'Захват',
    dur: series ? 0.35 : 0.45,
    size: spirit.small,
    to: thumb,
    isReduced,
    start() {
      const element = target.element();
      if (element) revealWithin(element);
      plan = element && planned(element, page, series);
      return plan !== null;
    },
  });
  // The step before must not lean there: mostly nothing has to be scrolled.
  grab.to = undefined;
  return [
    grab,
    stay('Зажим', () => (series ? 0.1 : 0.3)),
    stay(
      'Прокрутка',
      (dur) => dur,
      (part) => plan && scrollTo(page, plan.from + (plan.to - plan.from) * ease(part)),
    ),
    stay('Отпускание', () => (series ? 0.1 : 0.2)),
  ];
}

/** Null where the element is seen well enough. */
function planned(element: Element, page: Element, series: boolean) {
  const screen = innerHeight;
  const margin = Math.min(120, 0.15 * screen);
  const { top, bottom, height } = boxOf(element);
  const isComfortable = top >= margin && bottom <= screen - margin;
  if (isComfortable || (top >= 0 && bottom <= screen && height > 0)) return null;
  const from = page.scrollTop;
  const above = height < screen / 2 ? 0.35 * screen : margin;
  const to = clamp(from + top - above, 0, page.scrollHeight - page.clientHeight);
  const way = Math.abs(to - from);
  return way < 8 ? null : { from, to, dur: Math.min(series ? 0.4 : 1.2, 0.45 + way / 2500) };
}

/** In the lists, dialogs and frames that scroll by themselves. */
function revealWithin(element: Element): void {
  for (let at = outside(element); at; at = outside(at)) {
    const isFrame = at.ownerDocument !== document && at === at.ownerDocument.scrollingElement;
    if (at.ownerDocument === document && at === document.scrollingElement) return;
    if (at.scrollHeight <= at.clientHeight || !(isFrame || /auto|scroll/.test(getComputedStyle(at).overflowY)))
      continue;
    const inner = element.getBoundingClientRect();
    const top = isFrame ? 0 : at.getBoundingClientRect().top + at.clientTop;
    if (element.ownerDocument !== at.ownerDocument) continue;
    if (inner.top < top || inner.bottom > top + at.clientHeight)
      scrollTo(at, at.scrollTop + inner.top - top - Math.max(0, at.clientHeight - inner.height) / 2);
  }
}

function outside(element: Element): Element | null {
  if (element.parentElement) return element.parentElement;
  const root = element.getRootNode();
  return root instanceof ShadowRoot ? root.host : (element.ownerDocument.defaultView?.frameElement ?? null);
}
