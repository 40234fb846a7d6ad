import { asJsonObject } from '../../../../../contract/json-object.ts';
import type { EngineEvent } from '../../../../../shared/engine-event.ts';
import { firstText } from '../../../../../shared/first-text.ts';

const MAX_KIN = 2000;

export type PermissionChange =
  /** The person sees a request of the chat's turn. */
  | { readonly kind: 'asked'; readonly root: string }
  /** All that the person has seen is answered. */
  | { readonly kind: 'cleared'; readonly root: string }
  | { readonly kind: 'ended'; readonly root: string; readonly how: 'idle' | 'stopped' | 'error' | 'deleted' };

/** Follows the turns of the watched chats: what they ask the person, and when they end. Their subtasks count as they do. */
export class PermissionWatch {
  /** The oldest goes first when there are too many. */
  readonly #parents = new Map<string, string>();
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

  reset(): void {
    this.#watched.clear();
    this.#raised.clear();
    this.#pending.clear();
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

  apply({ type, sessionID, properties }: EngineEvent): PermissionChange | null {
    const info = asJsonObject(properties.info);
    if (type === 'session.created' || type === 'session.updated') {
      this.#learnParent(firstText(info.id, sessionID), firstText(info.parentID));
      return null;
    }
    const session = firstText(properties.sessionID, sessionID, info.id);
    const root = session && this.#rootOf(session);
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
        return { kind: 'ended', root, how: type === 'session.idle' ? 'idle' : howItFailed(properties) };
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

  #learnParent(session: string | null, parent: string | null): void {
    if (!session || !parent || session === parent) return;
    this.#parents.set(session, parent);
    const [oldest] = this.#parents.keys();
    if (this.#parents.size > MAX_KIN && oldest !== undefined) this.#parents.delete(oldest);
  }

  #rootOf(session: string): string {
    const passed = new Set([session]);
    let root = session;
    for (;;) {
      const parent = this.#parents.get(root);
      if (parent === undefined || passed.has(parent)) return root;
      passed.add(parent);
      root = parent;
    }
  }
}

function howItFailed(properties: EngineEvent['properties']): 'stopped' | 'error' {
  return asJsonObject(properties.error).name === 'MessageAbortedError' ? 'stopped' : 'error';
}
