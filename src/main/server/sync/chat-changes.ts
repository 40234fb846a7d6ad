import { type EngineEvent, turnStatusOf } from '../../../shared/engine-event.ts';
import type { ThreadRef } from './engine-thread.ts';

/** A chat changes several times when a message is written, and then its turn begins. */
const CHANGE_SETTLES_MS = 1000;

type Place = Pick<ThreadRef, 'sessionID' | 'directory'>;

interface ChatChangesDeps {
  onTurnEnded(place: Place): void;
  /** No turn is running, and the chat was last changed at that moment. */
  onChanged(place: Place, changedAt: number): void;
  readonly pause: (ms: number) => Promise<void>;
}

/** Tells from the engine's events when a chat has changed and rests: after a turn, or renamed, taken back, branched off. */
export class ChatChanges {
  readonly #deps: ChatChangesDeps;
  /** Chats in which a turn is running, as far as the engine has told. */
  readonly #atWork = new Set<string>();
  /** When those changed that may still go on changing. */
  readonly #changedAt = new Map<string, number>();

  constructor(deps: ChatChangesDeps) {
    this.#deps = deps;
  }

  handle(event: Pick<EngineEvent, 'type' | 'sessionID' | 'directory' | 'properties'>): void {
    const { type, sessionID, directory } = event;
    if (!sessionID) return;
    const turn = turnStatusOf(event);
    if (turn === 'idle') this.#atWork.delete(sessionID);
    else if (turn !== null) this.#atWork.add(sessionID);
    const place = { sessionID, directory: directory ?? '' };
    if (type === 'session.idle') this.#deps.onTurnEnded(place);
    if (type === 'session.created' || type === 'session.updated') void this.#settle(place);
  }

  /** Events were missed: the end of a turn may have been among them. */
  forgetTurns(): void {
    this.#atWork.clear();
  }

  /** The end of a turn brings what has changed in it. */
  async #settle(place: Place): Promise<void> {
    const { sessionID } = place;
    if (this.#atWork.has(sessionID)) return;
    const isSettling = this.#changedAt.has(sessionID);
    this.#changedAt.set(sessionID, performance.now());
    if (isSettling) return;
    await this.#deps.pause(CHANGE_SETTLES_MS);
    const changedAt = this.#changedAt.get(sessionID)!;
    this.#changedAt.delete(sessionID);
    if (!this.#atWork.has(sessionID)) this.#deps.onChanged(place, changedAt);
  }
}
