/*
 * Simulates the cursor as a damped spring: the head chases `tgt`, the radius chases `Rt`, and a
 * ring of points lags behind the head's acceleration. `move` advances this physics by one small
 * time step, and `shape` then turns the state into the radii of the outline. Between them they
 * share `head`, `R` and the ring offsets, while `time` is only read here and must be advanced by
 * the subclass. Gestures steer by setting targets, not by moving the body, except where they place
 * it outright.
 */
import { approach, clamp } from './easing.ts';

/** How the agent's cursor looks and swings. Lengths in CSS pixels. */
export interface SpiritParams {
  color: readonly [number, number, number];
  size: number;
  /** Of the edge. */
  soft: number;
  warp: number;
  warpSpeed: number;
  inner: number;
  opacity: number;
  /** How much a sudden move squashes it. */
  deform: number;
  wobble: number;
  bodyDamp: number;
  stiffness: number;
  damping: number;
  bounce: number;
  speed: number;
}

const DEFAULTS: SpiritParams = {
  color: [232, 70, 30],
  size: 72,
  soft: 0.12,
  warp: 0.03,
  warpSpeed: 0.5,
  inner: 0.1,
  opacity: 0.5,
  deform: 0.7,
  wobble: 0.45,
  bodyDamp: 0.35,
  stiffness: 110,
  damping: 0.62,
  bounce: 0.35,
  speed: 1,
};

export interface SpiritMods {
  holdDepth: number;
  leadPull: number;
  thinkAmp: number;
  thinkSpeed: number;
  thinkRipple: number;
  /** Of a big cursor at rest. */
  idleWave: number;
}

const MODS: SpiritMods = {
  holdDepth: 0.4,
  leadPull: 0.65,
  thinkAmp: 0.13,
  thinkSpeed: 2.2,
  thinkRipple: 0.012,
  idleWave: 0.75,
};

interface RingPoint {
  readonly angle: number;
  readonly x: number;
  readonly y: number;
  offset: number;
  rate: number;
  /** Of the outline, as drawn. */
  radius: number;
}

export const RING_POINTS = 64;

/** The weight and the skin of the cursor: it follows its target as a drop on a spring does. */
export class SpiritBody {
  readonly P: SpiritParams;
  readonly M: SpiritMods;
  W = 0;
  H = 0;
  readonly head = { x: 0, y: 0, vx: 0, vy: 0 };
  R = 4;
  Rv = 0;
  /** The radius wanted. */
  Rt: number;
  tgt: readonly [number, number] = [0, 0];
  prevT: readonly [number, number] = [0, 0];
  /** How tightly it holds to a moving target. */
  grip = 1;
  /** May reach the edge of the layer, on its way in or out. */
  free = false;
  time = 0;
  holdOn = false;
  holdK = 0;
  /**
   * Far enough in the past that no dip shows at time 0, before the first tap.
   */
  tapAt = -9;
  tapK = 0;
  thinkTarget = 0;
  thinkK = 0;
  readonly ring: readonly RingPoint[] = Array.from({ length: RING_POINTS }, (_, index) => {
    // Runs from -π in equal steps, so index 32 has angle 0 and lies at (1, 0); the first and last
    // points are neighbours.
    const angle = -Math.PI + (2 * Math.PI * index) / RING_POINTS;
    return { angle, x: Math.cos(angle), y: Math.sin(angle), offset: 0, rate: 0, radius: 4 };
  });
  squeeze = 1;
  private velocity = { x: 0, y: 0 };
  private acceleration = { x: 0, y: 0 };
  /**
   * Unit direction of the target's last quick move. `armed` is set when that move has stopped and
   * allows a single bounce.
   */
  private travel: { moving: boolean; x: number; y: number; armed: boolean } = {
    moving: false,
    x: 0,
    y: 0,
    armed: false,
  };
  private idle = 0;

  constructor(params: Partial<SpiritParams> = {}, mods: Partial<SpiritMods> = {}) {
    this.P = { ...DEFAULTS, ...params };
    this.M = { ...MODS, ...mods };
    this.Rt = this.P.size;
  }

  get big(): number {
    return this.P.size;
  }

  get small(): number {
    return this.P.size / 6;
  }

  /** Still at a point, small enough to grow from there. */
  appearAt([x, y]: readonly [number, number]): void {
    Object.assign(this.head, { x, y, vx: 0, vy: 0 });
    // Both together, or the jump would count as a very fast move of the target in `followTravel`.
    this.tgt = this.prevT = [x, y];
    this.R = 4;
    this.Rv = 0;
  }

  tap(strength: number): void {
    this.tapAt = this.time;
    this.tapK = strength;
  }

  /** A point with room around it for the whole cursor. */
  withinMargin([x, y]: readonly [number, number], margin = Math.max(this.R, this.Rt) * 1.08 + 3): [number, number] {
    // With both radii at 72 the default margin is 72 × 1.08 + 3 = 80.76 pixels. In a layer too
    // small for it the low bound wins, so the point lands on `margin`.
    return [clamp(x, margin, this.W - margin), clamp(y, margin, this.H - margin)];
  }

  /**
   * The target is clamped before its speed is measured and the head follows it; the ring comes
   * after the head, since it needs the new velocity. `dt` must be above zero because the steps
   * divide by it.
   */
  protected move(dt: number): void {
    this.thinkK = approach(this.thinkK, this.thinkTarget, dt / 0.4);
    // Undefined selects the default margin, whereas 0 lets the centre reach the very edge.
    const margin = this.free ? 0 : undefined;
    this.tgt = this.withinMargin(this.tgt, margin);
    this.followTravel(dt);
    this.moveHead(dt, margin);
    this.moveRing(dt);
    const stiffness = 0.9 * Math.sqrt(this.P.stiffness);
    // Damped below the critical 2 × stiffness, so the radius overshoots a little before it
    // settles.
    this.Rv += (stiffness ** 2 * (this.Rt - this.R) - 1.1 * stiffness * this.Rv) * dt;
    this.R = Math.max(2, this.R + this.Rv * dt);
  }

  private followTravel(dt: number): void {
    const { travel } = this;
    const x = (this.tgt[0] - this.prevT[0]) / dt;
    const y = (this.tgt[1] - this.prevT[1]) / dt;
    const speed = Math.hypot(x, y);
    this.prevT = this.tgt;
    // Speeds from 15 to 120 change nothing, which keeps a target that slows down gradually from
    // flickering between the two states.
    if (speed > 120) Object.assign(travel, { moving: true, x: x / speed, y: y / speed, armed: false });
    else if (speed < 15 && travel.moving) Object.assign(travel, { moving: false, armed: true });
  }

  private moveHead(dt: number, margin: number | undefined): void {
    const { head, travel, P } = this;
    const stiffness = Math.sqrt(P.stiffness * this.grip);
    const drag = 2 * P.damping * stiffness;
    head.vx += (stiffness ** 2 * (this.tgt[0] - head.x) - drag * head.vx) * dt;
    head.vy += (stiffness ** 2 * (this.tgt[1] - head.y) - drag * head.vy) * dt;
    const wanted = [head.x + head.vx * dt, head.y + head.vy * dt] as const;
    [head.x, head.y] = this.withinMargin(wanted, margin);
    // A head held at the border loses its speed on that axis; otherwise the spring would keep
    // building up speed against it.
    if (head.x !== wanted[0]) head.vx = 0;
    if (head.y !== wanted[1]) head.vy = 0;
    const along = head.vx * travel.x + head.vy * travel.y;
    const past = (head.x - this.tgt[0]) * travel.x + (head.y - this.tgt[1]) * travel.y;
    // Bounces only once the head has passed the stopped target and still moves away from it. With
    // a bounce of 0.35, a speed of 100 along the travel becomes 100 - 135 = -35, and the sideways
    // part is kept.
    if (!travel.armed || past <= 0 || along <= 0) return;
    head.vx -= (1 + P.bounce) * along * travel.x;
    head.vy -= (1 + P.bounce) * along * travel.y;
    travel.armed = false;
  }

  private moveRing(dt: number): void {
    const { head, ring, P } = this;
    const blend = Math.min(1, 18 * dt);
    const pull = this.acceleration;
    // Acceleration is smoothed over several moments, as the raw difference divided by a tiny `dt`
    // would jerk the skin.
    pull.x += ((head.vx - this.velocity.x) / dt - pull.x) * blend;
    pull.y += ((head.vy - this.velocity.y) / dt - pull.y) * blend;
    this.velocity = { x: head.vx, y: head.vy };
    const stiffness = 30 + 420 * P.wobble;
    const drag = 2 * P.bodyDamp * Math.sqrt(stiffness);
    const scale = Math.max(this.R, 8) * 120;
    for (const point of ring) {
      // The side facing the acceleration is pressed in and the opposite side bulges, so the drop
      // trails its own movement.
      const drive = clamp((-P.deform * (pull.x * point.x + pull.y * point.y)) / scale, -0.3, 0.3);
      point.rate += (stiffness * (drive - point.offset) - drag * point.rate) * dt;
      point.offset = clamp(point.offset + point.rate * dt, -0.45, 0.6);
    }
    // A copy taken before smoothing, so that a point's result doesn't depend on neighbours already
    // changed in this pass.
    const offsets = ring.map(({ offset }) => offset);
    const mean = offsets.reduce((sum, offset) => sum + offset, 0) / RING_POINTS;
    for (const [index, point] of ring.entries()) {
      const neighbours = (offsets.at(index - 1) ?? 0) + (offsets[(index + 1) % RING_POINTS] ?? 0);
      // Evens out kinks between neighbours. Taking off the mean keeps the offsets summing to about
      // zero, so wobble bends the outline without changing its average radius.
      point.offset += 0.18 * (neighbours - 2 * point.offset) - mean;
    }
  }

  /** The outline of this moment: squeezed by a hold, dipped by a tap, with the wave that runs around while it thinks. */
  protected shape(dt: number): void {
    const { M, head, time } = this;
    const wanted = this.holdOn ? 1 - M.holdDepth * this.holdK : 1;
    // Closes at rate 30 and opens again at 9, so a hold grips quickly and lets go softly.
    this.squeeze += (wanted - this.squeeze) * Math.min(1, (wanted > this.squeeze ? 9 : 30) * dt);
    const sinceTap = time - this.tapAt;
    const dip =
      sinceTap >= 0 && sinceTap < 0.8 ? 0.3 * this.tapK * Math.exp(-10 * sinceTap) * (1 - Math.exp(-60 * sinceTap)) : 0;
    // For a size of 72, `small` is 12, so a radius of 42 gives (42 - 12) / 60 = 0.5 and half of
    // the idle wave.
    const bigness = clamp((this.R - this.small) / (this.big - this.small), 0, 1);
    const calm = Math.max(0, 1 - Math.hypot(head.vx, head.vy) / 260);
    this.idle += (bigness * calm * M.idleWave - this.idle) * Math.min(1, 4 * dt);
    const wave = Math.max(this.idle, this.thinkK);
    for (const point of this.ring) {
      // The sixth power narrows the cosine to one bump, which travels around as `time` grows; the
      // far half stays flat.
      const bulge = M.thinkAmp * Math.max(0, Math.cos(point.angle - M.thinkSpeed * time)) ** 6;
      const ripple = M.thinkRipple * Math.sin(6 * point.angle - 5 * time);
      point.radius = this.R * this.squeeze * (1 - dip) * (1 + point.offset) * (1 + wave * (bulge - 0.025 + ripple));
    }
  }
}
