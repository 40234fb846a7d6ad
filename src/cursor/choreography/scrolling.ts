/*
 * Moves the page or a box within it, frame by frame, while the cursor rides the scroll bar. One
 * path plays a scroll that a step asks for; the other makes up to four steps that bring a target
 * into view before it is used. Those four share one plan, worked out when the first of them starts
 * and read by the rest, so they have to run in order. Inner boxes jump at once; only the planned
 * way is animated.
 */
import { boxOf } from '../spirit/box-of.ts';
import { clamp, ease } from '../spirit/easing.ts';
import type { SpiritStep } from '../spirit/spirit.ts';
import { flight } from './flight.ts';
import { thumbPoint } from './places.ts';
import { isWithin, outside, pageScroller, type ScrollWay, scrollerAround, viewOf, wayClear } from './scrollers.ts';
import type { PhaseEvent, StepRun } from './step-run.ts';

/** Sites that scroll smoothly by themselves would lag behind. */
const scrollTo = (scroller: Element, top: number) => scroller.scrollTo({ top, behavior: 'instant' });

/** What a step scrolls: the box around its target. It stays the same while other boxes pass by. */
export function scrollerOf({ target }: StepRun): () => Element {
  let found: Element | null = null;
  return () => {
    // Kept as long as it is in the document; a page that rebuilds itself has it looked up again.
    if (!found?.isConnected) {
      const element = target.element();
      found = (element && scrollerAround(element)) ?? pageScroller();
    }
    return found;
  };
}

export function scrollEvents(run: StepRun): { scroll: PhaseEvent } {
  const { params } = run;
  const scroller = scrollerOf(run);
  let from = 0;
  let to = 0;
  return {
    scroll: {
      start() {
        const { scrollTop, scrollHeight, clientHeight } = scroller();
        from = scrollTop;
        // An absolute `y` wins over the relative `by`. At 300 in a box of 1400 with 800 showing,
        // the default 600 would lead to 900 and is cut to 600.
        to = clamp(params.y ?? from + (params.by ?? 600), 0, scrollHeight - clientHeight);
      },
      frame: (part) => scrollTo(scroller(), from + (to - from) * ease(part)),
    },
  };
}

/** Brings the target of a step into comfortable view, as a person would: by the page's own scroll bar. */
export function revealSteps(run: StepRun, isReduced: boolean): SpiritStep[] {
  const { stage, target, series } = run;
  const { spirit } = stage;
  let plan: ScrollPlan | null = null;
  const thumb = () => thumbPoint(plan?.scroller ?? pageScroller());
  const stay = (label: string, durOf: (seconds: number) => number, scroll?: (part: number) => void): SpiritStep => {
    // The length is known only once there is a plan, so `start` writes it into this same object.
    // Without a plan it stays 0.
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
      // Frames may stop short of the full way; this lands on its exact end.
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
      const page = pageScroller();
      // Before the plan, which measures where the element stands after the inner boxes have moved.
      const isMoved = element !== null && revealWithin(element, page);
      plan = element && planned(element, page, series);
      if (isMoved || plan) run.result = 'scrolled';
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
      (part) => plan && scrollTo(plan.scroller, plan.from + (plan.to - plan.from) * ease(part)),
    ),
    stay('Отпускание', () => (series ? 0.1 : 0.2)),
  ];
}

interface ScrollPlan extends ScrollWay {
  readonly from: number;
  readonly dur: number;
}

/** Null where the element is seen well enough. */
function planned(element: Element, page: Element, series: boolean): ScrollPlan | null {
  for (const findWay of [wayIntoView, wayClear]) {
    const way = findWay(element, page);
    if (!way) continue;
    const from = way.scroller.scrollTop;
    const length = Math.abs(way.to - from);
    // Ways under 8 pixels are not worth a grab. 1000 pixels take 0.45 + 0.4 = 0.85 s, and from
    // 1875 on it is 1.2 s; in a series it is 0.4 s throughout.
    if (length >= 8) return { ...way, from, dur: Math.min(series ? 0.4 : 1.2, 0.45 + length / 2500) };
  }
  return null;
}

function wayIntoView(element: Element, page: Element): ScrollWay | null {
  if (!isWithin(element, page)) return null;
  const view = viewOf(page);
  const screen = view.bottom - view.top;
  const margin = Math.min(120, 0.15 * screen);
  const { top, bottom, height } = boxOf(element);
  const isComfortable = top >= view.top + margin && bottom <= view.bottom - margin;
  if (isComfortable || (top >= view.top && bottom <= view.bottom && height > 0)) return null;
  // On a screen of 800, an element 100 high comes to rest 280 below the top; one of 400 or more
  // gets just the margin, 120, so that more of it fits.
  const above = view.top + (height < screen / 2 ? 0.35 * screen : margin);
  return { scroller: page, to: clamp(page.scrollTop + top - above, 0, page.scrollHeight - page.clientHeight) };
}

/** In the lists, dialogs and frames that scroll by themselves. True when one of them had to. */
function revealWithin(element: Element, page: Element): boolean {
  let isMoved = false;
  for (let at = outside(element); at; at = outside(at)) {
    const isFrame = at.ownerDocument !== document && at === at.ownerDocument.scrollingElement;
    if (at === page || (at.ownerDocument === document && at === document.scrollingElement)) break;
    if (at.scrollHeight <= at.clientHeight || !(isFrame || /auto|scroll/.test(getComputedStyle(at).overflowY)))
      continue;
    // Measured anew for each box, as scrolling the one before has shifted it.
    const inner = element.getBoundingClientRect();
    // Within a frame, rectangles count from the frame's own top edge.
    const top = isFrame ? 0 : at.getBoundingClientRect().top + at.clientTop;
    if (element.ownerDocument !== at.ownerDocument) continue;
    if (inner.top >= top && inner.bottom <= top + at.clientHeight) continue;
    // Centres it: in a box of 400, an element of 100 ends 150 below the box's top. One taller than
    // the box is aligned with its top.
    scrollTo(at, at.scrollTop + inner.top - top - Math.max(0, at.clientHeight - inner.height) / 2);
    isMoved = true;
  }
  return isMoved;
}
