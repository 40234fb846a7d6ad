import type { AgentMode } from '../../../shared/browser-thread.ts';
import { pause } from '../../time/clock.ts';
import { NOT_STOPPED, throwIfStopped, unlessStopped } from './stop-errors.ts';

/** A tab that was brought forward is on the screen by then, unless something is in its way. */
const REVEAL_GRACE_MS = 1500;

/** A tab as the stage needs it. */
export interface StagedTab {
  onScreen(): boolean;
  /** It has left its chat. */
  gone(): boolean;
  /** Brings it in front of the person. */
  reveal(): void;
  /** Whether the person is told that the agent waits for them there. */
  waiting(on: boolean): void;
}

/** Whether the agent works behind the person's back: in "manual" it does nothing in a tab that they don't see. */
export class AgentStage {
  readonly #modes = new Map<string, AgentMode>();
  /** By chat, for one turn. */
  readonly #lastSeen = new Map<string, StagedTab>();
  readonly #watchers = new Set<() => void>();

  setMode(sessionID: string, mode: AgentMode): void {
    this.#modes.set(sessionID, mode);
    this.changed();
  }

  turnEnded(sessionID: string): void {
    this.#lastSeen.delete(sessionID);
  }

  forget(sessionID: string): void {
    this.#modes.delete(sessionID);
    this.#lastSeen.delete(sessionID);
    this.changed();
  }

  /** Another tab may be on the screen. */
  changed(): void {
    for (const watcher of [...this.#watchers]) watcher();
  }

  /** Settles when the agent may move the tab. */
  async onStage(sessionID: string, tab: StagedTab, signal: AbortSignal = NOT_STOPPED): Promise<void> {
    throwIfStopped(signal);
    if (!this.#isManual(sessionID)) return;
    if (!tab.onScreen()) {
      const last = this.#lastSeen.get(sessionID);
      // Whoever has seen the agent's tab and left it isn't pulled back.
      const hasLeft = last !== undefined && !last.onScreen() && !last.gone();
      if (!hasLeft) tab.reveal();
      await this.#untilSeen(sessionID, tab, hasLeft ? 0 : REVEAL_GRACE_MS, signal);
    }
    if (tab.onScreen()) this.#lastSeen.set(sessionID, tab);
  }

  async #untilSeen(sessionID: string, tab: StagedTab, graceMs: number, signal: AbortSignal): Promise<void> {
    const isOver = () => !this.#isManual(sessionID) || tab.onScreen() || tab.gone();
    if (isOver()) return;
    const ended = new AbortController();
    const seen = new Promise<void>((resolve) => {
      const look = () => isOver() && resolve();
      this.#watchers.add(look);
      ended.signal.addEventListener('abort', () => this.#watchers.delete(look));
    });
    const marked = pause(graceMs, ended.signal).then(() => {
      const isLate = !ended.signal.aborted;
      if (isLate) tab.waiting(true);
      return isLate;
    });
    try {
      await unlessStopped(seen, signal);
    } finally {
      ended.abort();
      if (await marked) tab.waiting(false);
    }
  }

  #isManual(sessionID: string): boolean {
    return this.#modes.get(sessionID) === 'manual';
  }
}
