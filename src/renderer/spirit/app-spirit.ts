// Waits for a caller: nothing sends the agent's cursor over the window yet.
import type { Bridge } from '../../bridge/bridge.ts';
import type { Engine } from '../../cursor/choreography/engine.ts';
import { arrive, leave } from '../../cursor/spirit/crossing-gestures.ts';
import { browserArea, crossing, type Point } from '../../shared/cursor-frame.ts';
import type { CursorStep } from '../../shared/cursor-step.ts';

/** Where a cursor went out on one side of the border, and where it came in on the other. */
export interface Crossing {
  readonly left: Point;
  readonly entered: Point;
}

/** The agent's cursor over the window itself; over a web page another one takes over. */
export class AppSpirit {
  private readonly mount: Element;
  private readonly border: Bridge['spirit'];
  private readonly unsubscribe: () => void;
  private engine: Engine | null = null;
  private destroyed = false;
  private lastArrival: Point | null = null;

  constructor(mount: Element, border: Bridge['spirit']) {
    this.mount = mount;
    this.border = border;
    this.unsubscribe = border.onArrive((at) => void this.arrive(at));
  }

  /** Resolves when the cursor has done it. */
  async play(step: CursorStep): Promise<unknown> {
    return (await this.cursor())?.push(step);
  }

  /** Null while there is none to see. */
  at(): Point | null {
    const at = this.engine?.at();
    return at ? { x: at[0], y: at[1] } : null;
  }

  /** Where the cursor last came over from the page. */
  arrived(): Point | null {
    return this.lastArrival;
  }

  /** Goes over into the shown page, towards a point of the window; null: it stays here. */
  async intoBrowser(to: Point): Promise<Crossing | null> {
    const from = this.at();
    const frame = from && (await this.border.frame());
    const edge = frame && crossing(from, to, browserArea(frame));
    const spirit = this.engine?.spirit;
    const vanished = spirit && edge && (await leave(spirit, [edge.x, edge.y]));
    if (!vanished) return null;
    const left = { x: vanished[0], y: vanished[1] };
    const entered = await this.border.cross(left);
    if (entered) return { left, entered };
    await arrive(spirit, vanished);
    return null;
  }

  destroy(): void {
    this.destroyed = true;
    this.unsubscribe();
    this.engine?.destroy();
    this.engine = null;
  }

  private async arrive({ x, y }: Point): Promise<void> {
    this.lastArrival = null;
    const cursor = await this.cursor();
    const entered = cursor && (await arrive(cursor.spirit, [x, y]));
    this.lastArrival = entered && { x: entered[0], y: entered[1] };
  }

  /** Made when it is first needed, which is seldom; null once the layer is gone. */
  private async cursor(): Promise<Engine | null> {
    const { Engine: Cursor } = await import('../../cursor/choreography/engine.ts');
    if (this.destroyed) return null;
    // Here it stays until somebody sends it away.
    this.engine ??= new Cursor({}, { mount: this.mount, idleHide: 0, maxThink: Number.POSITIVE_INFINITY });
    return this.engine;
  }
}
