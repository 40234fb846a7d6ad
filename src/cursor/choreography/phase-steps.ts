/*
 * Turns the phases of one step into the SpiritSteps that the cursor plays in turn. A flying phase
 * becomes a flight to its place; the others stay there, fire their event once the cursor has
 * arrived, and shape its body frame by frame. Places are passed on as functions and asked again
 * while a step plays, so a target that moves is followed. What a staying step knows of its
 * progress lives in its closure and is never reset, so each step object is good for one play.
 */
import { ease } from '../spirit/easing.ts';
import type { PointOf, SpiritStep } from '../spirit/spirit.ts';
import { flight, hasArrived } from './flight.ts';
import { caretPoint, fieldPoint, focusPoint, knobPoint, thumbPoint } from './places.ts';
import type { EventName, Phase, Place } from './primitives.ts';
import { scrollerOf } from './scrolling.ts';
import type { PhaseEvent, StepRun } from './step-run.ts';

export type StepEvents = Partial<Record<EventName, PhaseEvent>>;

/** Longest parts of a step that follows another quickly, in seconds. */
const SERIES = { fly: 0.35, stay: 0.15, character: 0.03 };
/** How long an event waits for the cursor to arrive. */
const ARRIVAL = 0.3;

/** Null: the cursor is left where it is. */
function placed(place: Place, run: StepRun): PointOf | null {
  const { stage, target, selection } = run;
  const { spirit } = stage;
  // The element is looked up at each call, not once, and the target's own point stands in while
  // there is none.
  const onElement = (point: (element: HTMLElement) => readonly [number, number]) => () => {
    const element = target.element();
    return element ? point(element) : target.point();
  };
  switch (place) {
    case 'here':
      return null;
    case 'field':
      return onElement(fieldPoint);
    case 'caret':
      return onElement((field) => caretPoint(spirit, field));
    case 'rangeThumb':
      return onElement((slider) => knobPoint(slider as HTMLInputElement));
    case 'focus':
      // The focused element counts only when the step names no target and no point.
      return target.isNamed || target.isPoint ? target.point : () => focusPoint(spirit);
    case 'thumb': {
      const scroller = scrollerOf(run);
      return () => thumbPoint(scroller());
    }
    case 'selStart':
      return () => selection?.point(0) ?? target.point();
    case 'selCursor':
      return () => selection?.point() ?? target.point();
    case 'target':
      return target.point;
  }
}

interface Played {
  readonly run: StepRun;
  readonly events: StepEvents;
  readonly isReduced: boolean;
  /** Whether the phase may end. */
  readonly isOver: (phase: Phase) => boolean;
}

/** The phases of a step as the cursor plays them, one after another. */
export function stepsOf(phases: readonly Phase[], played: Played): SpiritStep[] {
  const { run } = played;
  const hasTarget = run.target.isNamed || run.target.isPoint;
  // The place that a phase without one of its own takes over from the phase before. "here" gives
  // null and leaves this as it was, so a later phase still finds the earlier place.
  let last: PointOf | null = hasTarget ? run.target.point : null;
  return phases.flatMap((phase) => {
    if (!hasTarget && phase.free === 'skip') return [];
    const at = phase.at ? placed(phase.at, run) : last;
    last = at ?? last;
    // A text of five characters gives five steps with the indexes 0 to 4; an empty one gives none.
    const count = phase.perCharacter ? run.characters.length : 1;
    return Array.from({ length: count }, (_, index) =>
      phase.kind === 'fly' ? approach(phase, at ?? run.target.point, played) : stay(phase, at, index, played),
    );
  });
}

function durationOf(phase: Phase, { params, characters, selection, series, target }: StepRun): number {
  // Without a target, a number in free replaces the usual duration and isn't shortened in a
  // series.
  if (typeof phase.free === 'number' && !target.isNamed && !target.isPoint) return phase.free;
  const dur = typeof phase.dur === 'function' ? phase.dur(params, selection?.total ?? characters.length) : phase.dur;
  // Phases that wait for something, or have no finite length, must keep their duration even in a
  // series. Of the others, a flight of 0.8 seconds is cut to 0.35, while one of 0.2 stays as it
  // is.
  if (!series || phase.until || !Number.isFinite(dur)) return dur;
  return Math.min(dur, phase.perCharacter ? SERIES.character : SERIES[phase.kind]);
}

function approach(phase: Phase, to: PointOf, { run, isReduced }: Played): SpiritStep {
  const { spirit } = run.stage;
  return flight(spirit, { label: phase.label, dur: durationOf(phase, run), size: spirit.small, to, isReduced });
}

function stay(phase: Phase, at: PointOf | null, index: number, { run, events, isReduced, isOver }: Played): SpiritStep {
  const { spirit } = run.stage;
  const event = phase.event && events[phase.event];
  const dur = durationOf(phase, run);
  /** On the clock of the step; null while the cursor is still on its way. */
  let began: number | null = null;
  let isSkipped = false;
  // Runs once per step, either from start or from the first frame after the wait. The wait is
  // added to the duration: with 0.2 seconds planned and an arrival at 0.25, the step ends at 0.45,
  // so the phase keeps its full length.
  const begin = (clock: number) => {
    began = clock;
    step.dur = clock + dur;
    if (phase.tap) spirit.tap(phase.tap / 0.3);
    if (phase.body === 'release') {
      for (const point of spirit.ring) point.rate += 4;
      spirit.Rv += spirit.R * 9;
    }
    if (phase.ring && !isReduced) spirit.ripple();
    event?.start?.(index);
  };
  const step: SpiritStep = {
    label: phase.label,
    dur,
    to: at ?? undefined,
    lead: phase.lead,
    live: phase.live === true || phase.until !== undefined,
    start() {
      if (phase.spawn) spirit.appearAt(at?.() ?? spirit.tgt);
      if (phase.fade === 'in') spirit.hidden = false;
      // Fading out a cursor that is already hidden would show nothing, so the step takes no time.
      // With an event it must still be played.
      isSkipped = phase.fade === 'out' && spirit.hidden && !event;
      if (isSkipped) {
        step.dur = 0;
        return;
      }
      spirit.grip = event ? 9 : 1;
      // An endless duration keeps the step from running out before its event has started; begin
      // then sets the real one. A hidden cursor isn't waited for.
      if (event?.start && !spirit.hidden && !hasArrived(spirit, at?.() ?? spirit.tgt))
        step.dur = Number.POSITIVE_INFINITY;
      else begin(0);
    },
    fn(_, clock) {
      if (isSkipped) return;
      if (at) spirit.tgt = at();
      if (began === null) {
        // After ARRIVAL the event starts even if the cursor is still on its way, so a target that
        // keeps moving can't hold it up for good.
        if (!hasArrived(spirit, spirit.tgt) && clock < ARRIVAL) return;
        begin(clock);
      }
      // Counted from the beginning of the phase, not of the step, so the wait doesn't use up any
      // of it. An endless phase stays at 0, and a duration of 0 is divided as 1.
      const part = Number.isFinite(dur) ? Math.min(1, (clock - (began ?? 0)) / (dur || 1)) : 0;
      if (phase.size) spirit.Rt = spirit[phase.size];
      // Fully visible at about 0.71 of the phase, since 1.4 * 0.71 is about 1.
      if (phase.fade === 'in') spirit.fade = ease(Math.min(1, 1.4 * part));
      if (phase.fade === 'out') spirit.fade = spirit.hidden ? 0 : 1 - ease(part);
      moveBody(phase, run, part, clock);
      // One that ends has a duration.
      if (phase.body === 'think' && !isReduced && step.dur === Number.POSITIVE_INFINITY) spirit.thinkTarget = 1;
      event?.frame?.(part);
      // Asked after the frame has been passed on, so the event also gets the last one.
      if (phase.until && isOver(phase)) spirit.endStep();
    },
    end() {
      if (!isSkipped) event?.end?.();
      if (phase.fade === 'out') spirit.hidden = true;
    },
  };
  return step;
}

function moveBody({ body }: Phase, { stage }: StepRun, part: number, clock: number): void {
  const { spirit } = stage;
  if (body === 'charge') Object.assign(spirit, { holdOn: true, holdK: Math.min(1, 1.01 * part) });
  // Swings between 0 and 0.6 about every 1.6 seconds. It goes by the clock because part stays at 0
  // in an endless phase.
  if (body === 'pulse') Object.assign(spirit, { holdOn: true, holdK: 0.3 - 0.3 * Math.cos(clock * 4) });
}
