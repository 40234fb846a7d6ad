import type { ArgumentsOf, AskPage } from '../../../page-scripts/commands/page-commands.ts';

/** Whatever the page does, the agent goes on. */
const TELL_MS = 1000;
/** Where the cursor was longer ago tells nothing any more. */
const PLACE_FRESH_MS = 30_000;

type LifeCommand = 'spirit.turn' | 'spirit.visible' | 'spirit.after' | 'spirit.end' | 'stop';

/** Tells the cursor in a page when the agent comes and goes, one thing after another. */
export class SpiritLife {
  readonly #ask: AskPage;
  #told: Promise<unknown> = Promise.resolve();
  /** How many documents the page had begun by then; null: the agent isn't there. */
  #engagedAt: number | null = null;
  #isShown = false;
  #place: { readonly x: number; readonly y: number; readonly at: number } | null = null;

  constructor(ask: AskPage) {
    this.#ask = ask;
  }

  /** Settles when the page knows all that it was told until now. */
  get told(): Promise<unknown> {
    return this.#told;
  }

  /** Where the cursor is. */
  takePlace({ x, y }: { readonly x: number; readonly y: number }): void {
    this.#place = { x, y, at: performance.now() };
  }

  /** Another document has a cursor of its own. */
  takeDocument(navigations: number): void {
    if (this.#engagedAt === null || this.#engagedAt === navigations) return;
    this.#tell('spirit.turn', { on: true });
    this.#tell('spirit.visible', { on: this.#isShown });
    this.think(true);
  }

  engage(navigations: number): void {
    if (this.#engagedAt !== null) return;
    this.#engagedAt = navigations;
    this.#tell('spirit.turn', { on: true });
    this.#tell('spirit.visible', { on: this.#isShown });
  }

  /** The agent thinks about what it has seen, or done. */
  think(hasMoved: boolean): void {
    if (this.#engagedAt === null) return;
    const place = hasMoved ? this.#place : null;
    const isFresh = place && performance.now() - place.at < PLACE_FRESH_MS;
    this.#tell('spirit.after', isFresh ? { at: { x: place.x, y: place.y } } : {});
  }

  /** Whether the page is before the person. */
  show(on: boolean): void {
    if (this.#isShown === on) return;
    this.#isShown = on;
    if (this.#engagedAt !== null) this.#tell('spirit.visible', { on });
  }

  release(how: 'end' | 'stop'): void {
    if (this.#engagedAt === null) return;
    this.#engagedAt = null;
    this.#tell(how === 'stop' ? 'stop' : 'spirit.end', {});
  }

  #tell<Name extends LifeCommand>(name: Name, args: ArgumentsOf<Name>): void {
    this.#told = this.#told.then(() => this.#ask(name, args, TELL_MS)).catch(() => {}); // It has gone, or it hangs.
  }
}
