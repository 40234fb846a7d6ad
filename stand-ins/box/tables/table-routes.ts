/*
 * Tells what one table a person's CSV files make, joining them after the first request for that
 * set. The handler picks the usable files, makes a key of their versions and finds or starts the
 * assembly under it. An assembly begins as "assembling" and gets its result once; the map holds it
 * in memory, so later requests for the same versions read it without joining again.
 */
import { setImmediate as nextTurn } from 'node:timers/promises';
import { z } from 'zod';
import { documentExtensionOf } from '../../../src/contract/documents.ts';
import {
  FILE_PREPARE_WAIT_MAX_MS,
  THREAD_TABLES_FILES_MAX,
  type ThreadTable,
  type ThreadTablesView,
  threadTablesViewSchema,
} from '../../../src/contract/file-preparation.ts';
import { FILE_LIBRARY_PATH, fileIdSchema } from '../../../src/contract/files.ts';
import type { Routes } from '../../local-server.ts';
import type { BoxParts } from '../box-parts.ts';
import { createStoredFiles, type StoredFile } from '../files/stored-files.ts';
import { joinTables, titleOfParts } from './join-tables.ts';

/**
 * The ids come as one string: "a,b" is split into two, and only then are each id and their number
 * checked. Without waitMs the answer comes at once.
 */
const questionSchema = z.object({
  files: z
    .string()
    .transform((ids) => ids.split(','))
    .pipe(z.array(fileIdSchema).max(THREAD_TABLES_FILES_MAX)),
  waitMs: z.coerce.number().int().min(0).max(FILE_PREPARE_WAIT_MAX_MS).default(0),
});

/**
 * The table is replaced as a whole when the work ends, and over resolves after that.
 */
interface Assembly {
  table: ThreadTable;
  readonly over: Promise<void>;
}

/** The CSV files of one question are taken for the parts of one table. */
export function tableRoutes(parts: BoxParts): Routes {
  const files = createStoredFiles(parts);
  const assemblies = new Map<string, Assembly>();

  // Gives an empty list for a file that is absent, in the trash or not a CSV, so that flatMap
  // leaves it out. For an absent file trashed_ms is undefined, which isn't null.
  const csvFile = (personId: string, fileId: string) => {
    const file = files.find(personId, fileId);
    return file?.trashed_ms === null && documentExtensionOf(file.name) === '.csv' ? file : [];
  };

  const assemble = (partsKey: string, found: readonly StoredFile[]): Assembly => {
    const title = titleOfParts(found.map(({ name }) => name));
    const about = { title, partsKey, parts: found.length, fileIds: found.map(({ id }) => id) };
    // Contents are read before the assembly is stored, so a failed read leaves nothing in the map.
    const contents = found.map(({ name, sha256 }) => ({ name, bytes: parts.blobs.get(sha256) }));
    const assembly: Assembly = {
      table: { ...about, state: 'assembling' },
      // Whoever asks first learns that it has begun.
      over: nextTurn().then(() => {
        assembly.table = { ...about, ...joinTables(title, contents) };
      }),
    };
    // Nothing is awaited between the lookup and this line, so two requests can't both start the
    // same set.
    assemblies.set(partsKey, assembly);
    return assembly;
  };

  return {
    [`GET ${FILE_LIBRARY_PATH}/threads/{threadId}/tables`]: parts.routes.forPeople(
      { query: questionSchema, answer: threadTablesViewSchema },
      async ({ person, query }): Promise<ThreadTablesView> => {
        // The order of the question is kept: it decides the order of the rows and, through the
        // key, which assembly is meant.
        const found = query.files.flatMap((id) => csvFile(person.id, id));
        // One file has nothing to be joined with.
        if (found.length < 2) return { tables: [], relations: [], pending: [] };
        // A file that is replaced makes another set.
        const partsKey = found.map(({ version_id }) => version_id).join(' ');
        const assembly = assemblies.get(partsKey) ?? assemble(partsKey, found);
        // Joining takes this server less than any wait.
        if (query.waitMs > 0) await assembly.over;
        // Taken only after the wait, since the joining puts another object in its place.
        const { table } = assembly;
        return { tables: [table], relations: [], pending: table.state === 'assembling' ? ['assemble'] : [] };
      },
    ),
  };
}
