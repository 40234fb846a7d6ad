import type { RelayedEvent } from '../../../shared/engine-event.ts';
import { recordOf, textOf } from '../messages/engine-record.ts';

/** Tells whether the engine got past an error it reported: the turn may go on with a new attempt. */
export class ErrorAfterwards {
  readonly #seen = new Set<string>();
  #seenAtError: ReadonlySet<string> | null = null;

  get pending(): boolean {
    return this.#seenAtError !== null;
  }

  note(event: RelayedEvent): void {
    const id = assistantMessageId(event);
    if (id !== null) this.#seen.add(id);
  }

  failed(): void {
    this.#seenAtError = new Set(this.#seen);
  }

  /** Whether this event shows that the turn went on after the error, which then is no longer pending. */
  wentOn(event: RelayedEvent): boolean {
    if (this.#seenAtError === null) return false;
    const id = assistantMessageId(event);
    const startedAgain = id !== null && !this.#seenAtError.has(id);
    if (!startedAgain && !busyStatus(event)) return false;
    this.clear();
    return true;
  }

  clear(): void {
    this.#seenAtError = null;
  }
}

function assistantMessageId({ type, properties }: RelayedEvent): string | null {
  const info = type === 'message.updated' ? recordOf(properties.info) : null;
  return info?.role === 'assistant' ? textOf(info.id) || null : null;
}

export function busyStatus({ type, properties }: RelayedEvent): boolean {
  return type === 'session.status' && recordOf(properties.status)?.type === 'busy';
}
