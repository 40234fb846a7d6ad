import { readdirSync, readFileSync, rmSync, statSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { z } from 'zod';
import { bugReportKindSchema } from '../../contract/bug-reports.ts';
import { dictionary } from '../../contract/dictionary.ts';
import { countSchema, msTimestamp } from '../../contract/fields.ts';
import { jsonObjectIn } from '../../shared/json-object-in.ts';
import { makePrivateDirectory, writeFileAtomic, writeFileAtomicAsync } from '../data-folder/private-files.ts';

const MAX_REPORTS = 20;
const MAX_AGE_MS = 7 * 24 * 60 * 60 * 1000;
const RECORD = '.json';
const BUNDLE = '.tar.gz';
const UNFINISHED = '.tmp';

const queuedReportSchema = z.object({
  /** Names the report's files. */
  id: z.uuid(),
  createdAtMs: msTimestamp,
  kind: z.enum(['manual', 'automatic']),
  message: z.string().optional(),
  reportKind: bugReportKindSchema.optional(),
  deviceId: z.string().optional(),
  facts: dictionary(z.unknown()),
  clientTimeMs: msTimestamp,
  attempts: countSchema,
  /** The server's id of the report, once it has the report. */
  remoteId: z.string().optional(),
  /** Shown to the person. */
  code: z.string().optional(),
  sentryEventId: z.string().optional(),
});

/** A report on its way to the server. */
export type QueuedReport = Readonly<z.infer<typeof queuedReportSchema>>;

/** Reports that wait on the disk until the server has them: a record and a bundle each. */
export interface BugReportQueue {
  /** Both files are there when this returns. */
  add(report: QueuedReport, bundle: Uint8Array): void;
  /** The same without holding up the process while a big bundle is written. */
  addLarge(report: QueuedReport, bundle: Uint8Array): Promise<void>;
  save(report: QueuedReport): void;
  read(id: string): QueuedReport | null;
  /** Oldest first. */
  list(): QueuedReport[];
  bundleOf(id: string): Promise<Uint8Array<ArrayBuffer> | null>;
  remove(id: string): void;
  /** Throws away what is too old or too much; gives the ids. */
  evict(nowMs: number): string[];
  sizeBytes(): number;
}

/** Reports whose bundle is being written; without a record yet, it would pass for a leftover. */
const arriving = new Set<string>();

export function createBugReportQueue(dir: string): BugReportQueue {
  const recordFile = (id: string) => join(dir, id + RECORD);
  const bundleFile = (id: string) => join(dir, id + BUNDLE);

  const save = (report: QueuedReport) => writeFileAtomic(recordFile(report.id), `${JSON.stringify(report, null, 2)}\n`);

  const remove = (id: string) => {
    for (const file of [recordFile(id), bundleFile(id)]) rmSync(file, { force: true });
  };

  /** A damaged record goes: nothing could be done with it, and its bundle is thrown away as a leftover. */
  const read = (id: string): QueuedReport | null => {
    let text: string;
    try {
      text = readFileSync(recordFile(id), 'utf8');
    } catch {
      return null;
    }
    const report = queuedReportSchema.safeParse(jsonObjectIn(text)).data;
    if (report?.id === id) return report;
    rmSync(recordFile(id), { force: true });
    return null;
  };

  const list = () =>
    namesIn(dir)
      .filter((name) => name.endsWith(RECORD))
      .map((name) => read(name.slice(0, -RECORD.length)))
      .filter((report) => report !== null)
      .toSorted((one, other) => one.createdAtMs - other.createdAtMs);

  const removeLeftovers = () => {
    const names = new Set(namesIn(dir));
    for (const name of names) {
      const id = name.slice(0, name.indexOf('.'));
      if (arriving.has(id)) continue;
      if (name.endsWith(UNFINISHED) || (name.endsWith(BUNDLE) && !names.has(id + RECORD))) {
        rmSync(join(dir, name), { force: true });
      }
    }
  };

  const evict = (nowMs: number) => {
    const reports = list();
    removeLeftovers();
    const young = reports.filter(({ createdAtMs }) => createdAtMs >= nowMs - MAX_AGE_MS);
    const kept = new Set(young.slice(-MAX_REPORTS));
    const evicted = reports.filter((report) => !kept.has(report)).map(({ id }) => id);
    evicted.forEach(remove);
    return evicted;
  };

  return {
    add(report, bundle) {
      makePrivateDirectory(dir);
      try {
        writeFileAtomic(bundleFile(report.id), bundle);
        save(report);
      } catch (error) {
        remove(report.id);
        throw error;
      }
      evict(report.createdAtMs);
    },
    async addLarge(report, bundle) {
      makePrivateDirectory(dir);
      arriving.add(report.id);
      try {
        await writeFileAtomicAsync(bundleFile(report.id), bundle);
        save(report);
      } catch (error) {
        remove(report.id);
        throw error;
      } finally {
        arriving.delete(report.id);
      }
      evict(report.createdAtMs);
    },
    save,
    read,
    list,
    bundleOf: (id) =>
      readFile(bundleFile(id)).catch((error: NodeJS.ErrnoException) => {
        if (error.code === 'ENOENT') return null;
        throw error;
      }),
    remove,
    evict,
    sizeBytes: () =>
      list().reduce((total, { id }) => total + (statSync(bundleFile(id), { throwIfNoEntry: false })?.size ?? 0), 0),
  };
}

function namesIn(dir: string): string[] {
  try {
    return readdirSync(dir);
  } catch {
    return [];
  }
}
