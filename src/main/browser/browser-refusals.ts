/** The browser can't serve a chat now. */
export class BrowserUnavailable extends Error {
  readonly reason: 'offline' | 'signed-out';

  constructor(reason: BrowserUnavailable['reason']) {
    super(`The browser is unavailable: ${reason}`);
    this.name = 'BrowserUnavailable';
    this.reason = reason;
  }
}

/** The chat has as many tabs as it may have. */
export class TabLimitReached extends Error {
  constructor() {
    super('The chat has reached its limit of tabs');
    this.name = 'TabLimitReached';
  }
}
