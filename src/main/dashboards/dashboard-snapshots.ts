import { isDeepStrictEqual } from 'node:util';
import { ARTIFACT_LIST_LIMIT_MAX, type ArtifactSummary, type ArtifactVersionView } from '../../contract/artifacts.ts';
import { messageOf } from '../../shared/message-of.ts';
import { success } from '../../shared/result.ts';
import type { BoxArtifacts } from '../server/library/box-artifacts.ts';
import type { ReadResult } from '../server/library/read-answer.ts';
import { openSnapshotFolder } from './snapshot-folder.ts';

type KeptResult<Value> = ReadResult<Value> & { readonly offline?: true };

/** The organisation's dashboards; while the server is away, in the last version that this device has seen. */
export interface KeptDashboards extends BoxArtifacts {
  version(artifactId: string, version: number): Promise<KeptResult<ArtifactVersionView>>;
  list(limit?: number): Promise<KeptResult<readonly ArtifactSummary[]>>;
  /** Brings the snapshots up to date without anybody waiting for it. */
  refresh(): void;
}

export function withDashboardSnapshots(
  client: BoxArtifacts,
  folder: string,
  warn: (text: string) => void,
): KeptDashboards {
  const snapshots = openSnapshotFolder(folder);
  const inBackground = (task: Promise<void>) => {
    task.catch((error: unknown) => warn(`Dashboard snapshot failed: ${messageOf(error)}`));
  };

  const toRead = new Map<string, ArtifactSummary>();
  /** What the server lists but doesn't give is asked for again once it has changed. */
  const withheld = new Map<string, ArtifactSummary>();
  let isSweeping = false;

  /** Reads the dashboards that have changed. What is listed meanwhile has its turn in the same sweep. */
  async function sweep(items: readonly ArtifactSummary[]): Promise<void> {
    for (const item of items) toRead.set(item.id, item);
    if (isSweeping) return;
    isSweeping = true;
    try {
      for (const [id, item] of toRead) {
        toRead.delete(id);
        const kept = await snapshots.index();
        if ([kept, withheld].some((known) => tellsNothingNew(item, known.get(id)))) continue;
        const read = await client.version(id, item.headVersion);
        if (read.ok) await snapshots.keep(id, read.value, item);
        else if (read.reason === 'unreachable') {
          // The same is said of a server that is away and of one that has no sound answer for this dashboard.
          if (!(await client.list(1)).ok) return;
          withheld.set(id, item);
        }
      }
    } finally {
      toRead.clear();
      isSweeping = false;
    }
  }

  async function list(limit?: number): Promise<KeptResult<readonly ArtifactSummary[]>> {
    // A dashboard that is saved while the server answers may be missing in the answer.
    const heldBefore = snapshots.index().then((known) => [...known.keys()]);
    const listed = await client.list(limit);
    if (listed.ok) {
      const isWhole = limit === ARTIFACT_LIST_LIMIT_MAX && listed.value.length < limit;
      inBackground(heldBefore.then((held) => settle(listed.value, isWhole ? held : [])));
      return listed;
    }
    if (listed.reason !== 'unreachable') return listed;
    const kept = [...(await snapshots.index()).values()];
    return kept.length > 0 ? { ...success(kept), offline: true } : listed;
  }

  async function settle(items: readonly ArtifactSummary[], held: readonly string[]): Promise<void> {
    const listed = new Set(items.map(({ id }) => id));
    await snapshots.forget(held.filter((id) => !listed.has(id)));
    await sweep(items);
  }

  return {
    ...client,
    async version(artifactId, version) {
      const read = await client.version(artifactId, version);
      if (read.ok) inBackground(snapshots.keep(artifactId, read.value));
      if (read.ok || read.reason !== 'unreachable') return read;
      const kept = await snapshots.read(artifactId, version);
      return kept ? { ...success(kept), offline: true } : read;
    },
    list,
    refresh: () => inBackground(list(ARTIFACT_LIST_LIMIT_MAX).then(() => {})),
  };
}

/** A version that the person has opened may have made what is known newer than the list. */
function tellsNothingNew(listed: ArtifactSummary, known: ArtifactSummary | undefined): boolean {
  if (!known) return false;
  if (known.headVersion > listed.headVersion) return true;
  const updatedAtMs = Math.min(known.updatedAtMs, listed.updatedAtMs);
  return isDeepStrictEqual({ ...known, updatedAtMs }, listed);
}
