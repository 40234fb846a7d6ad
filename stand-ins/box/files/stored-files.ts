/*
 * Keeps each person's files as rows in the database, with their bytes in the blobs under a hash.
 * New files start as attachments, which move to the trash once no chat has held them for a set
 * time; saved ones are spared that. The trash in turn is emptied after its own period. No timer
 * does this: find and all apply the periods before they read, so a file changes state when
 * somebody next looks.
 */
import { randomBytes } from 'node:crypto';
import type { FileLinkedBy, FileReplaced, FileStored, LibraryFile, LibraryView } from '../../../src/contract/files.ts';
import { readDataPolicy } from '../application/data-policy-routes.ts';
import type { BoxParts } from '../box-parts.ts';

const DAY_MS = 24 * 60 * 60 * 1000;

export interface StoredFile {
  readonly id: string;
  readonly name: string;
  /**
   * Starts as attachment and becomes library on saving; only attachments expire for want of a
   * chat.
   */
  readonly origin: LibraryFile['origin'];
  readonly created_ms: number;
  readonly version_id: string;
  readonly version_ms: number;
  readonly sha256: string;
  readonly size_bytes: number;
  /** When a chat last let go of it, or it came or came back. */
  readonly used_ms: number;
  /**
   * Null while in use; otherwise the moment from which the trash period runs.
   */
  readonly trashed_ms: number | null;
  /**
   * Not a column of the table: the query works it out, so it is only as fresh as the row.
   */
  readonly linked: 0 | 1;
}

export interface StoredFiles {
  /** As the application reads it. */
  record(file: StoredFile): LibraryFile;
  /** Whether as many bytes more fit into what the organisation gives each person. */
  hasRoom(personId: string, bytes: number): boolean;
  /**
   * Checks neither quota nor size; the caller has to do so first.
   */
  add(personId: string, name: string, bytes: Uint8Array): FileStored;
  /** Newest first. */
  all(personId: string, view: LibraryView, threadId?: string): StoredFile[];
  /**
   * Finds files in the trash, too. Null also when the file belongs to somebody else.
   */
  find(personId: string, fileId: string): StoredFile | null;
  /** A file in the trash can be looked at and taken back, and nothing else. */
  findInUse(personId: string, fileId: string): StoredFile | null;
  /**
   * Equal bytes leave the file and its version id as they are.
   */
  replace(file: StoredFile, bytes: Uint8Array): Omit<FileReplaced, 'refreshId'>;
  /** From now on it stays without a chat, too. */
  keep(file: StoredFile): void;
  trash(file: StoredFile): void;
  restore(file: StoredFile): void;
  link(file: StoredFile, threadId: string, linkedBy: FileLinkedBy): void;
  isLinked(file: StoredFile, threadId: string): boolean;
  /** Whether there was a link. */
  unlink(file: StoredFile, threadId: string): boolean;
}

/**
 * Ends in an open WHERE, so callers append further conditions, and the person's id is the first
 * value to bind.
 */
const SELECT = `
  SELECT *, EXISTS (SELECT 1 FROM file_threads WHERE file_id = files.id) AS linked
  FROM files WHERE person_id = ?`;

/**
 * Matches the thread by its owner as well as its id, so a deleted thread of another person
 * releases nothing.
 */
const LINKS_OF_DELETED_THREADS = `
  SELECT file_threads.rowid FROM file_threads
  JOIN files ON files.id = file_id
  JOIN threads ON threads.id = thread_id AND threads.person_id = files.person_id
  WHERE deleted_at IS NOT NULL`;

export function createStoredFiles({ database, blobs }: Pick<BoxParts, 'database' | 'blobs'>): StoredFiles {
  /** How long an attachment that no chat holds stays out of the trash, and how long the trash keeps a file. */
  const periods = () => {
    // Only an absent setting falls back to the default; a zero is kept as zero.
    const { orphanDays, trashDays, defaults } = readDataPolicy(database);
    return {
      orphanMs: (orphanDays ?? defaults.orphanDays) * DAY_MS,
      trashMs: (trashDays ?? defaults.trashDays) * DAY_MS,
    };
  };

  // The order of the first two steps matters: files are stamped through the very links that are
  // deleted next. Without the stamp, a file whose chat was deleted after a long time would go to
  // the trash at once. The trash period begins when this runs, not on the day the attachment
  // expired.
  const discardExpired = () => {
    const now = Date.now();
    const { orphanMs, trashMs } = periods();
    database.run(
      `UPDATE files SET used_ms = ? WHERE id IN
       (SELECT file_id FROM file_threads WHERE rowid IN (${LINKS_OF_DELETED_THREADS}))`,
      now,
    );
    database.run(`DELETE FROM file_threads WHERE rowid IN (${LINKS_OF_DELETED_THREADS})`);
    database.run('DELETE FROM files WHERE trashed_ms < ?', now - trashMs);
    database.run(
      `UPDATE files SET trashed_ms = ? WHERE trashed_ms IS NULL AND origin = 'attachment' AND used_ms < ?
       AND NOT EXISTS (SELECT 1 FROM file_threads WHERE file_id = files.id)`,
      now,
      now - orphanMs,
    );
  };

  const record = (file: StoredFile): LibraryFile => {
    const { orphanMs, trashMs } = periods();
    // Null for a saved file or one that a chat holds. With 90 days, an attachment last let go on
    // day 10 ends on day 100; in the trash since day 20 with 30 days, it ends on day 50.
    const orphanEnd = file.origin === 'attachment' && !file.linked ? file.used_ms + orphanMs : null;
    return {
      fileId: file.id,
      name: file.name,
      sizeBytes: file.size_bytes,
      origin: file.origin,
      createdAtMs: file.created_ms,
      trashedAtMs: file.trashed_ms,
      expiresAtMs: file.trashed_ms === null ? orphanEnd : file.trashed_ms + trashMs,
    };
  };

  const find = (personId: string, fileId: string) => {
    discardExpired();
    return database.first<StoredFile>(`${SELECT} AND id = ?`, personId, fileId) ?? null;
  };

  return {
    record,
    find,
    findInUse(personId, fileId) {
      const file = find(personId, fileId);
      // For a missing file the left side is undefined, not null, so that case ends in null as
      // well.
      return file?.trashed_ms === null ? file : null;
    },
    hasRoom(personId, bytes) {
      const { storageBytes, defaults } = readDataPolicy(database);
      const used = database.first<{ bytes: number }>(
        'SELECT coalesce(sum(size_bytes), 0) AS bytes FROM files WHERE person_id = ?',
        personId,
      );
      // Files in the trash count, too. Filling the limit exactly is allowed, a negative number of
      // bytes stands for a shrinking file, and with neither a setting nor a default there is no
      // limit.
      return (used?.bytes ?? 0) + bytes <= (storageBytes ?? defaults.storageBytes ?? Infinity);
    },

    add(personId, name, bytes) {
      const [fileId, versionId] = [newId('fil'), newId('fv')];
      // One moment serves as creation, version and last use, so the period without a chat starts
      // at the upload.
      const now = Date.now();
      database.run(
        "INSERT INTO files VALUES (?, ?, ?, 'attachment', ?, ?, ?, ?, ?, ?, NULL)",
        ...[fileId, personId, name, now, versionId, now, blobs.put(bytes), bytes.length, now],
      );
      return { fileId, versionId, name, sizeBytes: bytes.length };
    },

    // Without a thread id the null switches the thread condition off. The trash is sorted by when
    // files were put there, the rest by creation, and rowid settles equal times.
    all(personId, view, threadId) {
      discardExpired();
      return database.all<StoredFile>(
        `${SELECT} AND (trashed_ms IS NOT NULL) = ?
         AND (? IS NULL OR id IN (SELECT file_id FROM file_threads WHERE thread_id = ?))
         ORDER BY coalesce(trashed_ms, created_ms) DESC, rowid DESC`,
        ...[personId, view === 'trash' ? 1 : 0, threadId ?? null, threadId ?? null],
      );
    },

    replace(file, bytes) {
      const stored = { fileId: file.id, versionId: file.version_id, name: file.name, sizeBytes: bytes.length };
      // The hash that comes back tells whether the content differs. Name, origin and links stay
      // untouched either way.
      const sha256 = blobs.put(bytes);
      if (sha256 === file.sha256) return { file: stored, unchanged: true };
      const versionId = newId('fv');
      database.run(
        'UPDATE files SET version_id = ?, version_ms = ?, sha256 = ?, size_bytes = ? WHERE id = ?',
        ...[versionId, Date.now(), sha256, bytes.length, file.id],
      );
      return { file: { ...stored, versionId }, unchanged: false };
    },

    keep: ({ id }) => void database.run("UPDATE files SET origin = 'library' WHERE id = ?", id),
    // Keeps the first date, so that trashing a file again doesn't prolong its stay.
    trash: ({ id }) =>
      void database.run('UPDATE files SET trashed_ms = coalesce(trashed_ms, ?) WHERE id = ?', Date.now(), id),
    // Last use is renewed as well; otherwise an old attachment without a chat would return to the
    // trash at the next lookup.
    restore: ({ id }) =>
      void database.run('UPDATE files SET trashed_ms = NULL, used_ms = ? WHERE id = ?', Date.now(), id),

    // A repeated link is ignored, so whoever linked the file first stays on record.
    link: ({ id }, threadId, linkedBy) =>
      void database.run('INSERT OR IGNORE INTO file_threads VALUES (?, ?, ?)', id, threadId, linkedBy),
    isLinked: ({ id }, threadId) =>
      database.first('SELECT 1 FROM file_threads WHERE file_id = ? AND thread_id = ?', id, threadId) !== undefined,
    unlink: ({ id }, threadId) =>
      database.atomically(() => {
        const removed = database.run('DELETE FROM file_threads WHERE file_id = ? AND thread_id = ?', id, threadId) > 0;
        // Only a link that was really removed starts the period anew; otherwise requests for
        // absent links could keep a file from expiring.
        if (removed) database.run('UPDATE files SET used_ms = ? WHERE id = ?', Date.now(), id);
        return removed;
      }),
  };
}

/** Below 1 when it is prepared. */
export const msUntilPrepared = ({ version_ms }: StoredFile, { preparationMs = 0 }: BoxParts['settings']): number =>
  version_ms + preparationMs - Date.now();

/**
 * Sixteen random bytes become 32 hex digits after the prefix. The ids carry no order, which is why
 * lists sort by time.
 */
const newId = (kind: 'fil' | 'fv') => `${kind}_${randomBytes(16).toString('hex')}`;
