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
  /** The person may still open others. */
  readonly agentOnly: boolean;

  constructor({ agentOnly = false } = {}) {
    super(`The ${agentOnly ? 'agent' : 'chat'} has reached its limit of tabs`);
    this.name = 'TabLimitReached';
    this.agentOnly = agentOnly;
  }
}
