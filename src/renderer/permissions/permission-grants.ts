import type { FileDeed } from '../../shared/permission-labels.ts';
import { isFileChange, OUTSIDE_PERMISSION, onlyLooks, type PermissionRequest } from './permission-request.ts';

interface FileGrant {
  /** What the person was told; null when they were told that anything may become of the file. */
  readonly deed: FileDeed | null;
  /** The request that has used it. */
  readonly user: string | null;
}

/**
 * The files that the person has allowed to a call. One that writes outside the engine's folder asks twice, for the place
 * and for the file: the second question is answered by the first, and no other is.
 */
export class FileGrants {
  /** By session. */
  readonly #grants = new Map<string, Map<string, FileGrant>>();

  /** Gives back what takes it back, for an answer that doesn't arrive. */
  grant(request: PermissionRequest): () => void {
    const { sessionID, kind, deed } = request;
    const key = grantKey(request);
    // Whoever was told that the file is only read has allowed no change.
    if (kind !== OUTSIDE_PERMISSION || key === null || onlyLooks(request)) return () => {};
    const grants = this.#grants.get(sessionID) ?? new Map<string, FileGrant>();
    this.#grants.set(sessionID, grants.set(key, { deed, user: null }));
    return () => void grants.delete(key);
  }

  /** Uses a grant up; the same request may do so again, when its answer was lost. */
  take(request: PermissionRequest): boolean {
    const grants = this.#grants.get(request.sessionID);
    const key = grantKey(request);
    if (!grants || key === null || !isFileChange(request)) return false;
    const grant = grants.get(key);
    // Where a new file was promised another may lie by now.
    if (!grant || (grant.deed !== null && grant.deed !== request.deed)) return false;
    if (grant.user === null) grants.set(key, { ...grant, user: request.id });
    return grant.user === null || grant.user === request.id;
  }

  forget(sessionID: string): void {
    this.#grants.delete(sessionID);
  }

  clear(): void {
    this.#grants.clear();
  }
}

/** Null for a question that names no call or no file. Models number their calls anew in each message. */
function grantKey({ messageID, callID, path, resolvedPath }: PermissionRequest): string | null {
  const file = resolvedPath ?? path;
  return callID === undefined || file === null ? null : JSON.stringify([messageID, callID, file]);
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
