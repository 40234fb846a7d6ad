/** The start was given up: for a restart, or because the account leaves. */
export class StartCancelled extends Error {
  constructor() {
    super('Engine start was cancelled');
  }
}

/** Something around the engine is missing that may be there a moment later: the next request for the engine tries again. */
export abstract class EngineStall extends Error {
  /** As the interface learns it. */
  abstract readonly reason: 'catalog-unavailable' | 'token-endpoint-unavailable';
}

export class CatalogUnavailable extends EngineStall {
  readonly reason = 'catalog-unavailable';
}

export class TokenEndpointUnavailable extends EngineStall {
  readonly reason = 'token-endpoint-unavailable';
}

/** An engine that must not be used, and that another attempt would not make better. */
export class EngineUnusable extends Error {
  readonly reason: string;

  constructor(message: string, reason = message) {
    super(message);
    this.reason = reason;
  }
}
