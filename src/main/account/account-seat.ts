import { limitRunning } from '../../shared/limit-running.ts';
import { messageOf } from '../../shared/message-of.ts';

const DISPOSE_TIMEOUT_MS = 15_000;
const ACCOUNT_UNKNOWN = 'The signed-in account is not known yet';

/** No account can be seated now: the person isn't signed in, or the server didn't say who they are. */
export class AccountUnknown extends Error {
  constructor() {
    super(ACCOUNT_UNKNOWN);
    this.name = 'AccountUnknown';
  }
}

/** What the seat asks of the services of one account. */
export interface SeatedBlock {
  readonly userId: string;
  /** Closes the session's gate; everything else stays as it is. */
  suspend(quitting: boolean): void;
  resume(): void;
  dispose(): Promise<void>;
}

export interface AccountSeatHooks<Block extends SeatedBlock> {
  /** The account of the current session, or null. Never fails. */
  identify(): Promise<string | null>;
  build(userId: string): Block | Promise<Block>;
  readonly disposeTimeoutMs?: number;
  warn?(message: string): void;
}

/** Holds the services of the signed-in account: one block at a time, taken apart before the next is built. */
export class AccountSeat<Block extends SeatedBlock> {
  readonly #hooks: AccountSeatHooks<Block>;
  #block: Block | null = null;
  #parked = false;
  #closed = false;
  /** Ended by every interruption; an attempt that began in an ended one gives up. */
  #turn = new AbortController();
  #seating: Promise<Block | null> | null = null;
  readonly #inTurn = limitRunning(1);

  constructor(hooks: AccountSeatHooks<Block>) {
    this.#hooks = hooks;
  }

  /** The seated block, parked or not. */
  current(): Block | null {
    return this.#block;
  }

  /** The seated block while it acts for the person who holds the session. */
  active(): Block | null {
    return this.#parked ? null : this.#block;
  }

  async ready(): Promise<Block> {
    const block = this.active() ?? (await this.seat());
    if (!block) throw new AccountUnknown();
    return block;
  }

  seat(): Promise<Block | null> {
    if (this.#seating) return this.#seating;
    const turn = this.#turn.signal;
    const seating = this.#inTurn(() => this.#seatNow(turn)).finally(() => {
      if (this.#seating === seating) this.#seating = null;
    });
    this.#seating = seating;
    return seating;
  }

  /** The server stopped accepting the session: the block waits as it is for the same person. */
  park(): void {
    this.#interrupt();
    this.#parked = true;
    this.#block?.suspend(false);
  }

  /** Settles once the block is taken apart or given up on; never fails. */
  release(quitting = false): Promise<void> {
    this.#interrupt();
    this.#parked = true;
    this.#block?.suspend(quitting);
    return this.#inTurn(() => this.#vacate());
  }

  dispose(): Promise<void> {
    this.#closed = true;
    return this.release(true);
  }

  #interrupt(): void {
    this.#turn.abort();
    this.#turn = new AbortController();
    this.#seating = null;
  }

  #overtaken(turn: AbortSignal): boolean {
    return this.#closed || turn.aborted;
  }

  async #seatNow(turn: AbortSignal): Promise<Block | null> {
    if (this.#overtaken(turn)) return null;
    // Neither quitting nor the next person waits for a server that doesn't answer.
    const overtaken = new Promise<null>((resolve) => turn.addEventListener('abort', () => resolve(null)));
    const userId = await Promise.race([this.#hooks.identify(), overtaken]);
    if (userId === null || this.#overtaken(turn)) return null;
    if (this.#block?.userId !== userId) {
      await this.#vacate();
      if (this.#overtaken(turn)) return null;
      this.#block = await this.#hooks.build(userId);
      if (this.#overtaken(turn)) {
        this.#parked = true;
        this.#block.suspend(this.#closed);
        return null;
      }
    }
    this.#parked = false;
    this.#block.resume();
    return this.#block;
  }

  async #vacate(): Promise<void> {
    const block = this.#block;
    this.#block = null;
    this.#parked = false;
    if (!block) return;
    const limit = this.#hooks.disposeTimeoutMs ?? DISPOSE_TIMEOUT_MS;
    let timer: NodeJS.Timeout | undefined;
    const timedOut = new Promise<void>((resolve) => {
      timer = setTimeout(() => {
        this.#hooks.warn?.(`Account block did not dispose within ${limit} ms; moving on without it`);
        resolve();
      }, limit);
      timer.unref();
    });
    const disposed = block.dispose().catch((error: unknown) => {
      this.#hooks.warn?.(`Account block did not dispose cleanly: ${messageOf(error)}`);
    });
    await Promise.race([disposed, timedOut]);
    clearTimeout(timer);
  }
}
