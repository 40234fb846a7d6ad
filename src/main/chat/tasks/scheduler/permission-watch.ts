import { asJsonObject } from '../../../../contract/json-object.ts';
import { abortedByEngine, type EngineEvent } from '../../../../shared/engine-event.ts';
import { firstText } from '../../../../shared/first-text.ts';
import { readSessionKinshipUpdate, SessionKinship } from '../../../../shared/session-kinship.ts';

export type PermissionChange =
  /** The person sees a request of the chat's turn. */
  | { readonly kind: 'asked'; readonly root: string }
  /** All that the person has seen is answered. */
  | { readonly kind: 'cleared'; readonly root: string }
  | { readonly kind: 'ended'; readonly root: string; readonly how: 'idle' | 'stopped' | 'error' | 'deleted' };

/** Follows the turns of the watched chats: what they ask the person, and when they end. Their subtasks count as they do. */
export class PermissionWatch {
  readonly #kinship = new SessionKinship();
  /** By chat, whether it was seen at work since it is watched: what ends before is an earlier turn. */
  readonly #watched = new Map<string, boolean>();
  /** Chats by the requests that the person hasn't seen yet. */
  readonly #raised = new Map<string, string>();
  /** By chat, the requests that the person has seen. */
  readonly #pending = new Map<string, Set<string>>();

  watch(root: string): void {
    this.#watched.set(root, false);
  }

  unwatch(root: string): void {
    this.#watched.delete(root);
    this.#forgetRequests(root);
  }

  waiting(root: string): boolean {
    return this.#pending.has(root);
  }

  shown(permissionID: string): PermissionChange | null {
    const root = this.#raised.get(permissionID);
    this.#raised.delete(permissionID);
    if (root === undefined || !this.#watched.has(root)) return null;
    this.#pending.set(root, (this.#pending.get(root) ?? new Set()).add(permissionID));
    return { kind: 'asked', root };
  }

  apply(event: EngineEvent): PermissionChange | null {
    const { type, sessionID, properties } = event;
    const kin = readSessionKinshipUpdate(event);
    if (kin) this.#kinship.apply(kin);
    const session = firstText(properties.sessionID, sessionID, asJsonObject(properties.info).id);
    const root = session && this.#kinship.rootOf(session);
    if (!root || !this.#watched.has(root)) return null;
    if (type === 'permission.asked') {
      const id = firstText(properties.id);
      if (id) this.#raised.set(id, root);
      return null;
    }
    if (type === 'permission.replied') return this.#replied(root, firstText(properties.requestID, properties.id));
    return session === root ? this.#followTurn(root, type, properties) : null;
  }

  #followTurn(root: string, type: string, properties: EngineEvent['properties']): PermissionChange | null {
    switch (type) {
      case 'session.status':
        if (asJsonObject(properties.status).type === 'busy') this.#watched.set(root, true);
        return null;
      case 'session.idle':
      case 'session.error':
        if (!this.#watched.get(root)) return null;
        this.#forgetRequests(root);
        return { kind: 'ended', root, how: howItEnded(type, properties) };
      case 'session.deleted':
        this.#forgetRequests(root);
        return { kind: 'ended', root, how: 'deleted' };
      default:
        return null;
    }
  }

  #replied(root: string, permissionID: string | null): PermissionChange | null {
    if (!permissionID) return null;
    this.#raised.delete(permissionID);
    const pending = this.#pending.get(root);
    if (!pending?.delete(permissionID) || pending.size > 0) return null;
    this.#pending.delete(root);
    return { kind: 'cleared', root };
  }

  #forgetRequests(root: string): void {
    this.#pending.delete(root);
    for (const [id, asking] of this.#raised) if (asking === root) this.#raised.delete(id);
  }
}

function howItEnded(type: string, properties: EngineEvent['properties']): 'idle' | 'stopped' | 'error' {
  if (type === 'session.idle') return 'idle';
  return abortedByEngine(properties) ? 'stopped' : 'error';
}
