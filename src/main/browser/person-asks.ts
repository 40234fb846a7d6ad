const WINDOW_MS = 5000;
const DOWNLOAD_MS = 60_000;

/** What the person has asked for in a tab: each click or address is good for one window or one download. */
export class PersonAsks {
  #touchedAt = Number.NEGATIVE_INFINITY;
  #askedAt = Number.NEGATIVE_INFINITY;

  /** By a click or a key in the page. */
  inPage(): void {
    this.#touchedAt = performance.now();
    this.#askedAt = this.#touchedAt;
  }

  /** By an address, from outside the page. */
  forAddress(): void {
    this.#askedAt = performance.now();
  }

  takeWindow(): boolean {
    const taken = performance.now() - this.#touchedAt <= WINDOW_MS;
    if (taken) this.#forget();
    return taken;
  }

  takeDownload(): boolean {
    const taken = performance.now() - this.#askedAt <= DOWNLOAD_MS;
    if (taken) this.#forget();
    return taken;
  }

  #forget(): void {
    this.#touchedAt = Number.NEGATIVE_INFINITY;
    this.#askedAt = Number.NEGATIVE_INFINITY;
  }
}
