import { messageOf } from '../../shared/message-of.ts';
import { showPicture } from './blob-picture.ts';
import type { ConfirmBubble } from './confirm-bubble.ts';
import type { SpiritPicture } from './dot-picture.ts';
import { clamp, sstep } from './easing.ts';
import { showRipple } from './ripple.ts';
import { SpiritBody, type SpiritMods, type SpiritParams } from './spirit-body.ts';
import { adoptSheet, layerCss, pageCss, showMarks, styleSheet } from './spirit-styles.ts';
import { highlight } from './text-map.ts';

export type Pair = readonly [number, number];
export type PointOf = () => Pair;

/** One stretch of what the cursor does. Times in seconds. */
export interface SpiritStep {
  /** As the person would call it. */
  readonly label: string;
  /** Endless with Infinity; may be changed while the step runs. */
  dur: number;
  /** Where it leads; the step before already leans that way during its `lead`. */
  to?: PointOf | undefined;
  /** Share of the step's end. */
  readonly lead?: number | undefined;
  readonly start?: () => void;
  /** Each moment, with the part of the step that is over. */
  readonly fn?: (part: number, clock: number) => void;
  readonly end?: () => void;
  /** Waits for something of the page: never skipped. */
  readonly live?: boolean;
  cmd?: string;
  fail?: (error: unknown) => void;
  done?: () => void;
}

export interface SpiritOptions {
  readonly mount: Element | ShadowRoot;
  readonly params?: Partial<SpiritParams>;
  readonly mods?: Partial<SpiritMods>;
  readonly onPhase?: (command: string | null, label: string) => void;
  /** After each moment, also of a cursor at rest that is seen. */
  readonly onFrame?: () => void;
}

const MOMENT = 0.017;
const FLUSH_MOMENTS = 36_000;
/** Of the same endless step: then the rest has to wait in real time. */
const FLUSH_WAITING = 60;
const HIDDEN_DOCUMENT_MS = 50;

/** The agent's visible cursor: it plays one step after another, and follows on its springs. */
export class Spirit extends SpiritBody {
  readonly layer = document.createElement('div');
  hidden = true;
  fade = 0;
  q: SpiritStep[] = [];
  cur: SpiritStep | null = null;
  clock = 0;
  instant = false;
  confirm: ConfirmBubble | null = null;
  /** Stops and cancels. */
  halts = 0;
  errors = 0;
  lastError: string | null = null;
  private raf = 0;
  private lastNow = 0;
  private label: string | null = '';
  private readonly picture: { current: SpiritPicture };
  private readonly pageSheet: CSSStyleSheet;
  private readonly layerSheet: CSSStyleSheet;
  private readonly options: SpiritOptions;
  private readonly hiddenTimer: number;

  constructor(options: SpiritOptions) {
    super(options.params, options.mods);
    this.options = options;
    const { layer } = this;
    layer.setAttribute('aria-hidden', 'true');
    layer.setAttribute('data-orvanta-layer', '1');
    Object.assign(layer.style, {
      position: 'fixed',
      inset: '0',
      overflow: 'hidden',
      pointerEvents: 'none',
      zIndex: '2147483647',
    });
    this.pageSheet = styleSheet(pageCss(this.P.color));
    this.layerSheet = styleSheet(layerCss(this.P.color));
    this.picture = showPicture(layer, this);
    options.mount.append(layer);
    this.settleIn();
    addEventListener('resize', this.resize);
    // Frames stop in a hidden document; what the cursor does there must come to its end all the same.
    this.hiddenTimer = window.setInterval(() => document.hidden && this.raf && this.catchUp(), HIDDEN_DOCUMENT_MS);
  }

  get frames(): number {
    return this.picture.current.frames;
  }

  /** Again after a page has replaced its content or its style sheets. */
  settleIn(): void {
    adoptSheet(document, this.pageSheet);
    const root = this.layer.getRootNode();
    if (root instanceof Document || root instanceof ShadowRoot) adoptSheet(root, this.layerSheet);
    this.resize();
  }

  showMarks(marked: Iterable<Element>): void {
    showMarks(marked, this.pageSheet, pageCss(this.P.color));
  }

  private readonly resize = () => {
    this.W = this.layer.clientWidth;
    this.H = this.layer.clientHeight;
  };

  /** Resolves when the last of the steps has ended or was dropped; fails then with the first that has failed. */
  enqueue(command: string, steps: readonly SpiritStep[]): Promise<void> {
    const last = steps.at(-1);
    if (!last) return Promise.resolve();
    const errors: unknown[] = [];
    for (const step of steps) {
      step.cmd = command;
      step.fail = (error) => errors.push(error);
    }
    const done = new Promise<void>((resolve, reject) => {
      last.done = () => (errors.length > 0 ? reject(errors[0]) : resolve());
    });
    this.q.push(...steps);
    if (this.instant) queueMicrotask(() => this.instant && this.flush());
    this.wake();
    return done;
  }

  /** Takes the waiting steps of a command away; whoever asked for them is answered. */
  withdraw(command: string): void {
    const dropped = this.q.filter((step) => step.cmd === command);
    this.q = this.q.filter((step) => step.cmd !== command);
    for (const step of dropped) step.done?.();
  }

  /** At the next moment. */
  endStep(step: SpiritStep | null = this.cur): void {
    if (step) step.dur = step === this.cur ? this.clock : 0;
  }

  ripple(): void {
    if (!this.instant) showRipple(this.layer, this.tgt, this.P.color);
  }

  /** A step that fails is dropped, and the next one goes on. */
  private tick(dt: number): void {
    try {
      this.advance(dt);
    } catch (error) {
      this.lastError = messageOf(error).slice(0, 300);
      this.errors += 1;
      const failed = this.cur;
      this.cur = null;
      this.clock = 0;
      failed?.fail?.(error);
      failed?.done?.();
    }
    this.move(dt);
  }

  private advance(dt: number): void {
    this.fade = this.hidden ? 0 : 1;
    this.holdOn = false;
    this.holdK = 0;
    this.thinkTarget = 0;
    if (!this.cur) {
      this.clock = 0;
      this.take();
    }
    if (this.cur) this.clock += dt;
    while (this.cur && this.clock > this.cur.dur) {
      const over = this.cur;
      this.clock -= over.dur;
      over.end?.();
      this.cur = null;
      over.done?.();
      this.take();
    }
    this.play();
  }

  private take(): void {
    this.cur = this.q.shift() ?? null;
    if (!this.cur) return;
    this.label = null;
    this.cur.start?.();
  }

  private play(): void {
    const step = this.cur;
    if (!step) {
      if (this.label !== '') this.tell(null, '');
      return;
    }
    const part = Number.isFinite(step.dur) ? Math.min(1, this.clock / (step.dur || 1)) : 0;
    step.fn?.(part, this.clock);
    if (this.label !== step.label) this.tell(step.cmd ?? null, step.label);
    const next = this.q[0]?.to;
    if (!(step.lead && next)) return;
    const lean = sstep((part - (1 - step.lead)) / step.lead) * this.M.leadPull;
    const [x, y] = next();
    this.tgt = [this.tgt[0] + (x - this.tgt[0]) * lean, this.tgt[1] + (y - this.tgt[1]) * lean];
  }

  private tell(command: string | null, label: string): void {
    this.label = label;
    this.options.onPhase?.(command, label);
  }

  /** Frames are asked for only while there is something to see or to do. */
  private wake(): void {
    if (this.raf) return;
    this.lastNow = performance.now();
    this.raf = requestAnimationFrame(this.loop);
  }

  private readonly loop = () => {
    const asleep = this.hidden && !this.cur && this.q.length === 0 && this.label === '' && !this.confirm;
    this.raf = asleep ? 0 : requestAnimationFrame(this.loop);
    this.frame(performance.now());
  };

  private catchUp(): void {
    const now = performance.now();
    if (!this.instant) for (let at = Math.max(this.lastNow, now - 60_000) + 250; at < now; at += 250) this.frame(at);
    this.frame(now);
  }

  private frame(now: number): void {
    if (this.instant) this.instantFrame(now);
    else this.drawnFrame(now);
    this.options.onFrame?.();
  }

  private drawnFrame(now: number): void {
    const dt = clamp((now - this.lastNow) / 1000, 0, 0.25);
    this.lastNow = now;
    if (dt > 0) {
      this.time += dt;
      const moments = Math.max(3, Math.ceil(dt / MOMENT));
      for (let moment = 0; moment < moments; moment++) this.tick(dt / moments);
      this.shape(dt);
    }
    this.picture.current.draw(this, this.fade);
    this.confirm?.place();
  }

  /** Nobody looks: only what waits for something takes its real time. */
  private instantFrame(now: number): void {
    let left = clamp((now - this.lastNow) / 1000, 0, 60);
    this.lastNow = now;
    while (left > 0 && this.waits()) {
      const dt = Math.min(left, MOMENT);
      this.time += dt;
      this.tick(dt);
      left -= dt;
    }
    if (!this.waits()) this.flush();
  }

  private readonly waits = () => this.cur !== null && (this.cur.live || this.cur.dur === Number.POSITIVE_INFINITY);

  setInstant(on: boolean): void {
    if (on === this.instant) return;
    this.instant = on;
    if (on) this.flush();
  }

  /** Plays at once whatever doesn't wait for something. */
  flush(): void {
    let endless: SpiritStep | null = null;
    let same = 0;
    for (let moment = 0; moment < FLUSH_MOMENTS && (this.cur || this.q.length > 0); moment++) {
      if (this.cur?.live) break;
      same = this.cur && this.cur === endless ? same + 1 : 0;
      if (same > FLUSH_WAITING) break;
      endless = this.cur?.dur === Number.POSITIVE_INFINITY ? this.cur : null;
      this.time += 1 / 60;
      this.tick(1 / 60);
    }
    this.lastNow = performance.now();
    this.picture.current.draw(this, 0);
  }

  /** Everything ends here and now, the cursor goes, and the page keeps none of its marks. */
  stop(): void {
    this.cancel();
    this.hidden = true;
    this.fade = 0;
    this.thinkK = 0;
    this.picture.current.draw(this, 0);
  }

  /** Whoever waits for a step is answered; the cursor stays where it is. */
  cancel(): void {
    this.free = false;
    this.halts += 1;
    const dropped = [this.cur, ...this.q];
    this.cur = null;
    this.q = [];
    this.clock = 0;
    highlight(null);
    for (const step of dropped) step?.done?.();
  }

  hideConfirm(): void {
    this.confirm?.node.remove();
    this.confirm = null;
  }

  destroy(): void {
    this.stop();
    clearInterval(this.hiddenTimer);
    cancelAnimationFrame(this.raf);
    this.raf = 0;
    removeEventListener('resize', this.resize);
    this.layer.remove();
  }
}
