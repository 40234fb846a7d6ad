/*
 * Takes the agent's steps one by one, turns each into timed phases with page events attached, and
 * queues them on the spirit that draws the cursor. `push` first settles what the new step does to
 * thinking, hiding and a waiting handoff; `play` then compiles it, waits for the queue and returns
 * the result left in the step's run. That run is the state shared by the events, the end
 * conditions and the result. A frame callback meanwhile ends overlong thinking and hides an idle
 * cursor, and a phase callback fills a bounded log.
 */
import type { CursorPhase, CursorStep, StepOutcome, StepParams } from '../../shared/cursor-step.ts';
import type { Pair, SpiritOptions, SpiritStep } from '../spirit/spirit.ts';
import { chooseEvents, slideEvents } from './choosing.ts';
import type { CursorHooks } from './cursor-hooks.ts';
import { FollowedButton } from './followed-button.ts';
import { Handoff } from './handoff.ts';
import { KeyBadge } from './key-badge.ts';
import { parseKey } from './key-names.ts';
import { type StepEvents, stepsOf } from './phase-steps.ts';
import { clickEvents, dragEvents, holdEvents } from './pressing.ts';
import { PASTE, type Phase, phasesOf, REVEALED, SERIES } from './primitives.ts';
import { revealSteps, scrollEvents } from './scrolling.ts';
import { selectionIn } from './selection.ts';
import { Stage } from './stage.ts';
import { elementFor, type StepRun } from './step-run.ts';
import { targetOf } from './step-target.ts';
import { pressKey, typeEvents } from './typing.ts';

export interface EngineOptions extends Pick<SpiritOptions, 'mount'> {
  /** Seconds after which a cursor without work goes. */
  readonly idleHide?: number;
  /** Seconds after which it stops thinking by itself. */
  readonly maxThink?: number;
}

type StepResult = StepOutcome | null | undefined;

const LOGGED_PHASES = 200;
/**
 * Seconds that a thinking step still gets once it is told to end.
 */
const THINK_END = 0.4;
const LONG_TEXT = 100;
const LONG_TEXT_IN_SERIES = 20;

const round = (value: number, digits: number) => Number(value.toFixed(digits));

/** Turns what the agent wants to do into what a person sees the cursor do, and does it to the page on the way. */
export class Engine extends Stage {
  readonly t0 = performance.now();
  /** On the page's clock: until then the agent has more to do. */
  busyUntil = 0;
  /** Steps since the agent took the page, which are played quicker from the second on. */
  seriesN = 0;
  /** The agent goes on after the person has decided. */
  turn = false;
  private readonly idleHide: number;
  private readonly maxThink: number;
  private log: CursorPhase[] = [];
  /**
   * Outlives `handoff`, so `state` can still report the answer after `breakOff` has cleared that.
   */
  private lastDecision: Handoff['decision'] = null;
  private handoff: Handoff | null = null;
  /**
   * Primitive compiled last; lets a `type` right after another `type` fly quicker.
   */
  private previous = '';
  private badge: KeyBadge | null = null;
  /**
   * Last moment with work, in `performance.now()` milliseconds; the idle time counts from here.
   */
  private busyAt = performance.now();
  /** Set once the page has loaded what it will: ends "loading". */
  private loaded = false;
  /**
   * Thinking steps already told to end: a second call must not push their end further away.
   */
  private readonly ending = new WeakSet<SpiritStep>();

  constructor(hooks: CursorHooks, { mount, idleHide = 1.2, maxThink = 15 }: EngineOptions) {
    // The callbacks use `this`, which exists only once `super` has returned, so they must not be
    // called during the base constructor.
    super(hooks, {
      mount,
      mods: { idleWave: 0 },
      onPhase: (command, label) => this.note(command, label),
      onFrame: () => {
        this.watchIdleness();
        hooks.frame?.();
      },
    });
    this.idleHide = idleHide;
    this.maxThink = maxThink;
  }

  /** Resolves with what became of the step: "missed" for a click without its target, "found", "timeout", "ok"… */
  push(step: CursorStep): Promise<StepResult> {
    const { primitive, params = {} } = step;
    const { spirit } = this;
    // Everything but a request to think ends the current thinking, even a step that is dropped
    // further down.
    if (primitive !== 'think' || params.on === false) {
      this.thinkOff();
      if (primitive === 'think') return Promise.resolve(null);
      spirit.withdraw('think');
    }
    const isShowing = primitive === 'show' || primitive === 'think';
    // While a button waits for the person, showing or thinking must not disturb it; other steps go
    // on and may withdraw it.
    if (this.isHandedOver && isShowing) return Promise.resolve(null);
    if (primitive === 'resolve') {
      this.decide(params.result ?? '');
      return Promise.resolve(null);
    }
    const phases = phasesOf(primitive);
    if (primitive !== 'think' && primitive !== 'hide') {
      // A visible cursor needs no showing, unless a `hide` is playing or queued: that one has to
      // be removed below.
      if (primitive === 'show' && !spirit.hidden && !this.isPlaying('hide')) return Promise.resolve(null);
      // Decided before the handoff step is ended, so that its `play` finds "withdrawn" as the
      // result.
      this.handoff?.decide('withdrawn');
      for (const command of ['hide', 'handoff']) {
        spirit.withdraw(command);
        if (spirit.cur?.cmd === command) spirit.endStep();
      }
    }
    if (primitive === 'hide' && spirit.hidden && !spirit.cur && spirit.q.length === 0) return Promise.resolve(null);
    return this.play(primitive, phases, step.target, params);
  }

  private async play(
    primitive: string,
    phases: readonly Phase[],
    target: unknown,
    params: StepParams,
  ): Promise<StepResult> {
    // Compiled at once, not when its turn in the queue comes, so series and `previous` follow the
    // order of the pushes.
    const { steps, run } = this.compile(primitive, phases, target, params);
    await this.spirit.enqueue(primitive, steps);
    // The result of a handoff is its decision. It is read from the run, because `this.handoff` may
    // be cleared or replaced by then.
    if (run.handoff) {
      run.result = run.handoff.decision;
      this.comeBack(run.handoff);
    }
    return run.result;
  }

  private compile(primitive: string, phases: readonly Phase[], aim: unknown, params: StepParams) {
    const target = targetOf(aim, this.spirit, this.hooks);
    const text = params.text ?? '';
    // Counts the step as well, so it must be called just once for each.
    const series = this.joinsSeries(primitive);
    const selected = primitive === 'select' ? target.element() : null;
    const handedOver = primitive === 'handoff' ? target.element() : null;
    // `characters` holds code points, not UTF-16 units: '😀' counts as one towards the length limit
    // below.
    const run: StepRun = {
      stage: this,
      target,
      params,
      characters: [...text],
      selection: selected && selectionIn(selected, text, target.part),
      series,
      button: handedOver && new FollowedButton(this.hooks, handedOver),
      handoff: null,
      result: undefined,
    };
    const isReduced = this.isReduced();
    // Has to be read before `previous` is overwritten on the next line.
    const follows = primitive === 'type' && this.previous === 'type';
    this.previous = primitive;
    // 50 characters are typed one by one outside a series (limit 100) but pasted within one (limit
    // 20). An `instantOver` of 0 is kept, and pastes any text that isn't empty.
    const isLong = run.characters.length > (params.instantOver ?? (series ? LONG_TEXT_IN_SERIES : LONG_TEXT));
    const played = phases.map((phase): Phase => {
      if (follows && phase.kind === 'fly') return { ...phase, dur: 0.45, label: 'Следующее поле' };
      return phase.perCharacter && isLong ? PASTE : phase;
    });
    const reveal = REVEALED.test(primitive) && target.isNamed ? revealSteps(run, isReduced) : [];
    const isOver = (phase: Phase) => this.isOver(phase, run);
    return {
      run,
      steps: [...reveal, ...stepsOf(played, { run, events: this.eventsOf(primitive, run), isReduced, isOver })],
    };
  }

  /**
   * The first fitting step before `busyUntil` raises `seriesN` to 1 and still plays at full
   * length; the second makes it 2 and joins. Other steps leave the count alone.
   */
  private joinsSeries(primitive: string): boolean {
    if (!SERIES.test(primitive) || performance.now() >= this.busyUntil) return false;
    this.seriesN += 1;
    return this.seriesN > 1;
  }

  private eventsOf(primitive: string, run: StepRun): StepEvents {
    switch (primitive) {
      case 'click':
        return clickEvents(run);
      case 'hold':
        return holdEvents(run);
      case 'type':
        return typeEvents(run);
      case 'drag':
        return dragEvents(run);
      case 'choose':
        return chooseEvents(run);
      case 'slide':
        return slideEvents(run);
      case 'scroll':
        return scrollEvents(run);
      case 'select':
        // Without an element to select in, `selection` is null and both events do nothing.
        return { select: { frame: (part) => run.selection?.drawTo(part), end: () => run.selection?.keep() } };
      case 'handoff':
        return { handoff: { start: () => this.handOver(run) } };
      case 'key':
        // The key events are spread last, so they would win over a click event for the same phase.
        return { ...clickEvents(run), ...this.keyEvents(run) };
      default:
        return {};
    }
  }

  private keyEvents(run: StepRun): StepEvents {
    // Shared by both phases, so the badge is placed anew on the frames of each.
    const frame = () => this.badge?.place();
    return {
      keyBadge: {
        start: () => {
          // Only one badge is held: an earlier one would stay in the page with nothing left to
          // remove it.
          this.badge?.remove();
          this.badge = new KeyBadge(this.spirit, parseKey(run.params.key ?? '').label);
        },
        frame,
      },
      keyPress: { start: () => pressKey(run), frame, end: () => this.badge?.fadeAway() },
    };
  }

  private isOver({ until }: Phase, run: StepRun): boolean {
    // No handoff means that no element was found to hand over; true here keeps the step from
    // waiting for an answer that cannot come.
    if (until === 'human') return run.handoff?.isOver() ?? true;
    if (until === 'signal') return this.loaded;
    // The result is rewritten at each check, so if time runs out first, the last "timeout" stands.
    const isFound = run.target.element() !== null;
    run.result = isFound ? 'found' : 'timeout';
    return isFound;
  }

  private handOver(run: StepRun): void {
    const element = run.button?.now() ?? elementFor(run);
    if (!element) return;
    const button = run.button ?? new FollowedButton(this.hooks, element);
    // One object in two places: the engine decides and reports through its field, while the run
    // keeps it for `isOver` and `play`.
    this.handoff = run.handoff = new Handoff(this, button, element, run.params);
  }

  /** Beside the person, who has just pressed. */
  private comeBack({ decision, pressedAt }: Handoff): void {
    this.lastDecision = decision ?? this.lastDecision;
    // Only a real press, and only while the agent has its turn, brings the cursor back.
    if (!(pressedAt && this.turn)) return;
    const [x, y] = pressedAt;
    void this.push({ primitive: 'show', target: { x, y } });
    this.think();
  }

  /** A button waits for the person. */
  get isHandedOver(): boolean {
    // Without a handoff this compares undefined with null and gives false.
    return this.handoff?.decision === null;
  }

  decide(decision: string): void {
    // Whatever isn't "undo" counts as "ok", an empty result included.
    this.handoff?.decide(decision === 'undo' ? 'undo' : 'ok');
  }

  private isPlaying(command: string): boolean {
    const { cur, q } = this.spirit;
    return cur?.cmd === command || q.some(({ cmd }) => cmd === command);
  }

  /** Unless it does already. */
  think(): void {
    const { cur, q } = this.spirit;
    // A step that is already ending doesn't count, so new thinking can be queued behind it.
    const thinks = cur?.cmd === 'think' && !this.ending.has(cur);
    if (!thinks && !q.some(({ cmd }) => cmd === 'think')) void this.push({ primitive: 'think' });
  }

  thinkOff(): void {
    const { cur, clock, instant } = this.spirit;
    if (cur?.cmd !== 'think' || this.ending.has(cur)) return;
    this.ending.add(cur);
    // The duration counts from the step's start: ended at 3 seconds, it runs until 3.4.
    cur.dur = clock + THINK_END;
    if (instant) this.spirit.flush();
  }

  /** Waits at the scroll bar until `loaded` is called. */
  showLoading(): { loaded: () => Promise<unknown> } {
    this.loaded = false;
    // Goes past `push`, so its checks for thinking, hiding and a handoff don't run here.
    const shown = this.play('loading', phasesOf('loading'), undefined, {});
    return {
      loaded: () => {
        this.loaded = true;
        return shown;
      },
    };
  }

  /** Everything at once: the cursor goes, and nothing of it stays in the page. */
  stop(): void {
    this.breakOff();
    this.fields.forget();
    this.spirit.stop();
    // The next `type` then starts with its full flight, which `cancel` doesn't ensure.
    this.previous = '';
  }

  /** Ends what it does; it stays where it is. */
  cancel(): void {
    this.breakOff();
    this.spirit.cancel();
  }

  private breakOff(): void {
    this.letGo();
    this.fields.dropHalfTyped();
    this.badge?.remove();
    // What is told of a decision stays: it is the person's.
    if (this.isHandedOver) this.handoff?.end();
    // From here `isHandedOver` is false, and showing and thinking are accepted again.
    this.handoff = null;
  }

  destroy(): void {
    this.stop();
    this.spirit.destroy();
  }

  private isReduced(): boolean {
    return matchMedia('(prefers-reduced-motion: reduce)').matches;
  }

  private watchIdleness(): void {
    const { cur, q, clock, hidden } = this.spirit;
    // Thinking has no work of its own to finish, so it gives way as soon as something is queued.
    if (cur?.cmd === 'think' && (clock > this.maxThink || q.length > 0)) this.thinkOff();
    const now = performance.now();
    // With `idleHide` at 1.2 the cursor goes after more than 1200 ms without work; 0 keeps it in
    // view.
    if (cur || q.length > 0 || hidden || now < this.busyUntil) this.busyAt = now;
    else if (this.idleHide > 0 && now - this.busyAt > this.idleHide * 1000) void this.push({ primitive: 'hide' });
  }

  private note(cmd: string | null, phase: string): void {
    const { hidden, Rt, frames } = this.spirit;
    const t = round((performance.now() - this.t0) / 1000, 2);
    this.log.push({ t, cmd, phase, hidden, R: Math.round(Rt), frames });
    // The 201st entry pushes out the oldest.
    if (this.log.length > LOGGED_PHASES) this.log.shift();
  }

  /** The phases played last, oldest first. */
  phases(clear = false): readonly CursorPhase[] {
    // Holds the old array, so that clearing the log doesn't empty what is returned.
    const { log } = this;
    if (clear) this.log = [];
    return [...log];
  }

  state() {
    const { spirit } = this;
    const { cur, clock } = spirit;
    // A step without a finite, positive duration reports null as progress. Otherwise 0.5 of 2
    // seconds gives 0.25, and no step at all gives 0.
    const isTimed = cur !== null && Number.isFinite(cur.dur) && cur.dur > 0;
    return {
      cmd: cur?.cmd ?? null,
      phase: cur?.label ?? null,
      progress: cur ? (isTimed ? Math.min(1, clock / cur.dur) : null) : 0,
      queue: spirit.q.length,
      x: Math.round(spirit.head.x),
      y: Math.round(spirit.head.y),
      R: round(spirit.R, 1),
      fade: round(spirit.fade, 2),
      think: round(spirit.thinkK, 2),
      hold: round(1 - spirit.squeeze, 2),
      handoff: this.handoff?.decision ?? this.lastDecision,
      native: this.nativeOn,
      errors: spirit.errors,
      lastError: spirit.lastError,
      hidden: spirit.hidden,
      instant: spirit.instant,
      reduced: this.isReduced(),
      frames: spirit.frames,
      turn: this.turn,
      plaque: spirit.confirm?.report() ?? null,
    };
  }

  /** Where the cursor is seen. */
  at(): Pair | null {
    const { hidden, head } = this.spirit;
    return hidden ? null : [head.x, head.y];
  }
}
