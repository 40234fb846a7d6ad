/** Between two calls the sign would flicker. */
const AGENT_LINGER_MS = 1000;

/** In which tabs the person sees the agent at work. */
export class AgentPresence<Place extends object> {
  /**
   * A place without a running call has no entry, and none is in both maps at once.
   */
  readonly #calls = new Map<Place, number>();
  readonly #fading = new Map<Place, NodeJS.Timeout>();
  readonly #onChange: (place: Place) => void;

  constructor(onChange: (place: Place) => void) {
    this.#onChange = onChange;
  }

  working(place: Place): boolean {
    return this.#calls.has(place) || this.#fading.has(place);
  }

  /** The returned function ends it, once. */
  begin(place: Place): () => void {
    // Read before the timer is cleared: a call that begins while the sign lingers reports no
    // change, since the sign never went out.
    const wasWorking = this.working(place);
    clearTimeout(this.#fading.get(place));
    this.#fading.delete(place);
    this.#calls.set(place, (this.#calls.get(place) ?? 0) + 1);
    if (!wasWorking) this.#onChange(place);
    let isOver = false;
    return () => {
      if (isOver) return;
      isOver = true;
      const left = (this.#calls.get(place) ?? 1) - 1;
      // With two calls at once, the end of the first takes the count from 2 to 1, and only the
      // second starts the fading.
      if (left > 0) this.#calls.set(place, left);
      else this.#fade(place);
    };
  }

  #fade(place: Place): void {
    this.#calls.delete(place);
    const timer = setTimeout(() => {
      this.#fading.delete(place);
      this.#onChange(place);
    }, AGENT_LINGER_MS);
    // The timer doesn't keep the process alive.
    this.#fading.set(place, timer.unref());
  }
}
