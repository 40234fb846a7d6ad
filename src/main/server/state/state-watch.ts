import type { StateNotice } from '../../../shared/state-notice.ts';
import { type BoxOffer, type BoxState, stateNotices } from './state-notices.ts';

export interface StateWatchHooks {
  /** Fails whenever the server doesn't say. */
  read(): Promise<BoxOffer>;
  announce(notice: StateNotice): void;
}

/** Tells what has changed at the server from one look to the next. */
export class StateWatch {
  readonly #hooks: StateWatchHooks;
  #last: BoxState | null = null;
  #begun = 0;
  #counted = 0;

  constructor(hooks: StateWatchHooks) {
    this.#hooks = hooks;
  }

  async look(): Promise<void> {
    this.#begun += 1;
    const turn = this.#begun;
    const offer = await this.#hooks.read().catch(() => null);
    // A look begun later has ended already: what this one saw is older, and would be told as a change back.
    if (turn < this.#counted) return;
    this.#counted = turn;
    const { groups, skills } = offer ?? this.#last ?? { groups: [], skills: [] };
    const before = this.#last;
    this.#last = { groups, skills, reachable: offer !== null };
    for (const notice of stateNotices(before, this.#last)) this.#hooks.announce(notice);
  }
}
