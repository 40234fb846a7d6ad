const TOUCH_MS = 5000;
const DOWNLOAD_MS = 60_000;

/** What the person has asked for in a tab: each click or address is good for one window or one download. */
export class PersonAsks {
  #touchedAt = Number.NEGATIVE_INFINITY;
  #askedAt = Number.NEGATIVE_INFINITY;
  #leads = false;

  /** By a click or a key in the page. */
  inPage(): void {
    this.#touchedAt = performance.now();
    this.#askedAt = this.#touchedAt;
  }

  /** By an address, from outside the page. */
  forAddress(): void {
    this.#askedAt = performance.now();
    this.#leads = true;
  }

  /** The tab leaves its document. */
  leaving(): void {
    this.#leads ||= this.#hasTouched();
  }

  /** Whether it was the person who brought the tab to the document that has come. */
  takeArrival(): boolean {
    const taken = this.#leads;
    this.#leads = false;
    return taken;
  }

  takeWindow(): boolean {
    const taken = this.#hasTouched();
    if (taken) this.forget();
    return taken;
  }

  takeDownload(): boolean {
    const taken = performance.now() - this.#askedAt <= DOWNLOAD_MS;
    if (taken) this.forget();
    return taken;
  }

  /** What comes now is not what they asked for. */
  forget(): void {
    this.#touchedAt = Number.NEGATIVE_INFINITY;
    this.#askedAt = Number.NEGATIVE_INFINITY;
    this.#leads = false;
  }

  #hasTouched(): boolean {
    return performance.now() - this.#touchedAt <= TOUCH_MS;
  }
}
