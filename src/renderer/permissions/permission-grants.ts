import { type PermissionRequest, targetsOf } from './permission-request.ts';

/** The files outside a chat's folders that the person has allowed once: one call asks for its file twice. */
export class OutsideGrants {
  /** By session, the spellings of each file. */
  readonly #grants = new Map<string, readonly ReadonlySet<string>[]>();

  /** Gives back what takes it back, for an answer that doesn't arrive. */
  grant(request: PermissionRequest): () => void {
    const { sessionID, outside } = request;
    const grant = new Set(targetsOf(request));
    if (!outside || grant.size === 0) return () => {};
    this.#grants.set(sessionID, [...this.#of(sessionID), grant]);
    return () => this.#drop(sessionID, grant);
  }

  /** Uses a grant up. */
  take(request: PermissionRequest): boolean {
    const { sessionID } = request;
    const grant = this.#of(sessionID).find((spellings) => targetsOf(request).some((target) => spellings.has(target)));
    if (grant) this.#drop(sessionID, grant);
    return grant !== undefined;
  }

  forget(sessionID: string): void {
    this.#grants.delete(sessionID);
  }

  clear(): void {
    this.#grants.clear();
  }

  #of(sessionID: string): readonly ReadonlySet<string>[] {
    return this.#grants.get(sessionID) ?? [];
  }

  #drop(sessionID: string, grant: ReadonlySet<string>): void {
    const left = this.#of(sessionID).filter((other) => other !== grant);
    if (left.length > 0) this.#grants.set(sessionID, left);
    else this.#grants.delete(sessionID);
  }
}

/** Where the person lets the agent act until the turn ends. */
export class AgentSiteGrants {
  /** By thread, origins. */
  readonly #sites = new Map<string, ReadonlySet<string>>();

  /** Gives back what takes it back, for an answer that doesn't arrive. */
  grant(threadID: string, site: string): () => void {
    const before = this.sitesOf(threadID);
    if (before.has(site)) return () => {};
    this.#sites.set(threadID, new Set([...before, site]));
    // The turn, and all that was granted for it, may have ended since.
    return () => void this.#sites.set(threadID, new Set([...this.sitesOf(threadID)].filter((other) => other !== site)));
  }

  sitesOf(threadID: string): ReadonlySet<string> {
    return this.#sites.get(threadID) ?? new Set();
  }

  forget(threadID: string): void {
    this.#sites.delete(threadID);
  }

  clear(): void {
    this.#sites.clear();
  }
}
