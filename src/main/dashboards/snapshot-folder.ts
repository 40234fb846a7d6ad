/*
 * Keeps one JSON file per dashboard in a folder, with an index file that spares reading them all
 * at start. The index is built once, on first use, and then lives in memory as a single map that
 * reads and changes share. Reads, writes and removals wait in one line, and each gets that map
 * when its turn comes. Snapshot files are written or removed before the index, so after a broken
 * run the folder can be trusted over the index, and the next build works from the files present.
 */
import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { readdir, readFile, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import { z } from 'zod';
import {
  type ArtifactSummary,
  type ArtifactVersionView,
  artifactIdSchema,
  artifactListViewSchema,
  artifactSummarySchema,
  artifactVersionViewSchema,
} from '../../contract/artifacts.ts';
import { jsonObjectIn } from '../../shared/json-object-in.ts';
import { limitRunning } from '../../shared/limit-running.ts';
import { makePrivateDirectoryAsync, writeFileAtomicAsync } from '../data-folder/private-files.ts';
import { jsonPieces } from '../server/sync/json-pieces.ts';

/**
 * It ends as the snapshots do, but buildIndex leaves it out, as its content doesn't parse as a
 * snapshot.
 */
const INDEX_FILE = 'index.json';
const SNAPSHOT_SUFFIX = '.json';
const UNFINISHED = '.tmp';
const UNTITLED = 'Дашборд';

/**
 * The summary is stored with the version so that an index entry can be rebuilt from this file
 * alone.
 */
const snapshotSchema = z.object({ summary: artifactSummarySchema, version: artifactVersionViewSchema });

type Index = Map<string, ArtifactSummary>;

/** The newest version that was read of each dashboard: a file each, and an index of what they are. */
export interface SnapshotFolder {
  /** By the dashboard's id, as it is now. */
  index(): Promise<ReadonlyMap<string, ArtifactSummary>>;
  /** Null unless exactly this version is kept. */
  read(artifactId: string, version: number): Promise<ArtifactVersionView | null>;
  /** An older version replaces none. Without a summary, what is known of the dashboard goes on. */
  keep(artifactId: string, version: ArtifactVersionView, listed?: ArtifactSummary): Promise<void>;
  forget(artifactIds: readonly string[]): Promise<void>;
}

export function openSnapshotFolder(folder: string): SnapshotFolder {
  const indexFile = join(folder, INDEX_FILE);
  const fileOf = (artifactId: string) => join(folder, artifactId + SNAPSHOT_SUFFIX);
  // Digests of the snapshots kept by this process. Empty after a start, so the first keep of a
  // known dashboard hashes its file instead.
  const digests = new Map<string, string>();
  // The text last written to the index file, by which saveIndex skips a write that would change
  // nothing.
  let writtenIndex = '';
  // Holds the promise, not the result, so callers that come while the index is being built share
  // one build.
  let building: Promise<Index> | null = null;
  const index = () => {
    building ??= buildIndex();
    return building;
  };
  // One change after another: the index is always written after the files that it names.
  const inLine = limitRunning(1);
  // The index is awaited inside the turn; index itself doesn't wait in the line, so this can't
  // block on itself.
  const inTurn = <Done>(task: (known: Index) => Promise<Done>) => inLine(async () => task(await index()));

  async function buildIndex(): Promise<Index> {
    // A folder that doesn't exist yet counts as empty.
    const names = await readdir(folder).catch(() => []);
    const listed = await readRecord(indexFile, artifactListViewSchema);
    const summaries = new Map(listed?.items.map((summary) => [summary.id, summary]));
    const listedAtMs = await changedAtMs(indexFile);
    const built: Index = new Map();
    for (const name of names) {
      // The program ended while it wrote this one.
      if (name.endsWith(UNFINISHED)) await rm(join(folder, name), { force: true }).catch(() => {});
      const artifactId = name.slice(0, -SNAPSHOT_SUFFIX.length);
      if (!name.endsWith(SNAPSHOT_SUFFIX) || !artifactIdSchema.safeParse(artifactId).success) continue;
      // A listed summary is used only if the file is no newer than the index. With an index from
      // 1500 and a file from 2000, the program stopped between the two writes, so the file is read
      // instead.
      const isCurrent = summaries.has(artifactId) && (await changedAtMs(fileOf(artifactId))) <= listedAtMs;
      const summary = isCurrent ? summaries.get(artifactId) : (await readSnapshot(artifactId))?.summary;
      // A file that can't be read as its own snapshot gets no entry.
      if (summary) built.set(artifactId, summary);
    }
    return built;
  }

  async function readSnapshot(artifactId: string) {
    const snapshot = await readRecord(fileOf(artifactId), snapshotSchema);
    // The id inside must match the file's name, so a file copied under another name isn't taken
    // for that dashboard.
    return snapshot?.summary.id === artifactId ? snapshot : null;
  }

  async function saveIndex(known: Index): Promise<void> {
    const text = JSON.stringify({ items: [...known.values()] });
    if (text === writtenIndex) return;
    await makePrivateDirectoryAsync(folder);
    await writeFileAtomicAsync(indexFile, text);
    // Set only after the write succeeded, so a failed one is tried again with the next change.
    writtenIndex = text;
  }

  return {
    index,
    // In its turn, it finds what is just being written.
    read: (artifactId, version) =>
      inTurn(async (known) => {
        const snapshot = await readSnapshot(artifactId);
        // A damaged file is as good as none: the next listing brings the dashboard anew.
        if (!snapshot && known.delete(artifactId)) await saveIndex(known).catch(() => {});
        return snapshot?.version.n === version ? snapshot.version : null;
      }),

    keep: (artifactId, version, listed) =>
      inTurn(async (known) => {
        const before = known.get(artifactId);
        // With version 5 kept, version 4 is dropped, but 5 may come again, since its summary can
        // have changed.
        if (before && before.headVersion > version.n) return;
        // headVersion is set to the version in the file even if the listing knows a newer one,
        // because the check above compares against what is kept.
        const summary = { ...(listed ?? summaryAfter(artifactId, version, before)), headVersion: version.n };
        const { bytes, digest } = await written({ summary, version });
        const file = fileOf(artifactId);
        // Unchanged bytes aren't written again. An unreadable file has the digest null, which
        // differs from any real one, so it is replaced.
        if (!before || digest !== (digests.get(artifactId) ?? (await digestOfFile(file)))) {
          await makePrivateDirectoryAsync(folder);
          await writeFileAtomicAsync(file, bytes);
        }
        digests.set(artifactId, digest);
        known.set(artifactId, summary);
        if (!isDeepStrictEqual(summary, before)) await saveIndex(known);
      }),

    forget: (artifactIds) =>
      inTurn(async (known) => {
        for (const artifactId of artifactIds) {
          await rm(fileOf(artifactId), { force: true });
          digests.delete(artifactId);
          known.delete(artifactId);
        }
        // Written once, after all the files are gone. If the program stops before this, the
        // leftover entries do no harm: buildIndex starts from the file names.
        if (artifactIds.length > 0) await saveIndex(known);
      }),
  };
}

function summaryAfter(
  id: string,
  { n, spec, threadId, createdAtMs }: ArtifactVersionView,
  before: ArtifactSummary | undefined,
): ArtifactSummary {
  // An older version must not turn the time back: 2000 known and 1500 given stays 2000. The title
  // stays too, even if the spec has a new one.
  if (before) return { ...before, updatedAtMs: Math.max(before.updatedAtMs, createdAtMs) };
  const title = typeof spec.title === 'string' && spec.title !== '' ? spec.title : UNTITLED;
  const times = { createdAtMs, updatedAtMs: createdAtMs };
  return { id, kind: 'dashboard', title, headVersion: n, sourceThreadId: threadId, ...times };
}

async function written(snapshot: z.infer<typeof snapshotSchema>) {
  const hash = createHash('sha256');
  const pieces: Uint8Array[] = [];
  // Hashes the same pieces that it collects, so the digest equals that of the file once these
  // bytes are in it.
  for await (const piece of jsonPieces(snapshot)) {
    const bytes = Buffer.from(piece);
    hash.update(bytes);
    pieces.push(bytes);
  }
  return { bytes: Buffer.concat(pieces), digest: hash.digest('hex') };
}

/** Null for a file that can't be read. */
async function digestOfFile(file: string): Promise<string | null> {
  const hash = createHash('sha256');
  try {
    // Streams the file, so a large snapshot isn't held in memory just to be compared.
    for await (const piece of createReadStream(file)) hash.update(piece);
  } catch {
    return null;
  }
  return hash.digest('hex');
}

/** Null for a file that is missing or holds anything else. */
async function readRecord<Kept>(file: string, schema: z.ZodType<Kept>): Promise<Kept | null> {
  const text = await readFile(file, 'utf8').catch(() => '');
  return schema.safeParse(jsonObjectIn(text)).data ?? null;
}

async function changedAtMs(file: string): Promise<number> {
  // A missing file counts as changed at 0, so without an index file no snapshot with a later time
  // passes as current.
  const { mtimeMs } = await stat(file).catch(() => ({ mtimeMs: 0 }));
  return mtimeMs;
}
