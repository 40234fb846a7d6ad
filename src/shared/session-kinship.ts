import { asJsonObject } from '../contract/json-object.ts';
import type { EngineEvent } from './engine-event.ts';
import { firstText } from './first-text.ts';

/** Sessions beyond this are roots again, those that were met first before all others. */
const MAX_KIN = 2000;

export interface SessionKin {
  readonly id: string;
  readonly parentID: string | null;
}

export type KinshipUpdate =
  { readonly kind: 'record'; readonly kin: SessionKin } | { readonly kind: 'forget'; readonly sessionID: string };

/** What an engine event tells of a session's parent, if anything. */
export function readSessionKinshipUpdate(
  event: Pick<EngineEvent, 'type' | 'sessionID' | 'properties'>,
): KinshipUpdate | null {
  const { type, properties } = event;
  if (type !== 'session.created' && type !== 'session.updated' && type !== 'session.deleted') return null;
  const info = asJsonObject(properties.info);
  const id = firstText(info.id, properties.sessionID, event.sessionID);
  if (id === null) return null;
  if (type === 'session.deleted') return { kind: 'forget', sessionID: id };
  return { kind: 'record', kin: { id, parentID: firstText(info.parentID) } };
}

/** Which chat an engine session works for: a turn may start sessions for its subtasks, and these theirs. */
export class SessionKinship {
  readonly #parents = new Map<string, string>();

  /** Takes the engine's own list, which begins with the newest. */
  seed(sessions: readonly SessionKin[]): void {
    for (const kin of sessions.toReversed()) this.record(kin);
  }

  apply(update: KinshipUpdate): void {
    if (update.kind === 'record') this.record(update.kin);
    else this.forget(update.sessionID);
  }

  record({ id, parentID }: SessionKin): void {
    if (parentID === null || parentID === id) {
      this.#parents.delete(id);
      return;
    }
    this.#parents.set(id, parentID);
    const [oldest] = this.#parents.keys();
    if (this.#parents.size > MAX_KIN && oldest !== undefined) this.#parents.delete(oldest);
  }

  /** Also of all that descend from it. */
  forget(sessionID: string): void {
    this.#parents.delete(sessionID);
    for (const child of this.childrenOf(sessionID)) this.forget(child);
  }

  parentOf(sessionID: string): string | null {
    return this.#parents.get(sessionID) ?? null;
  }

  childrenOf(sessionID: string): readonly string[] {
    return [...this.#parents].filter(([, parent]) => parent === sessionID).map(([child]) => child);
  }

  rootOf(sessionID: string): string {
    const passed = new Set([sessionID]);
    let root = sessionID;
    for (let next = this.parentOf(root); next !== null && !passed.has(next); next = this.parentOf(root)) {
      passed.add(next);
      root = next;
    }
    return root;
  }
}
