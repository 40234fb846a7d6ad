/*
 * Answers requests about a person's files: upload, new versions, search, usage, content, saving,
 * trash and links to chats. Handlers for an existing file look it up under the asking person's id,
 * so somebody else's file gives the same 404 as none at all. The stored files do the reading and
 * writing; the handlers add size limits, search and the effects on datasets and dashboards.
 */
import { z } from 'zod';
import { storableText } from '../../../src/contract/fields.ts';
import { FILE_MAX_BYTES, LIBRARY_LIST_LIMIT } from '../../../src/contract/file-limits.ts';
import { decodeFileName, encodeFileName, FILE_NAME_HEADER } from '../../../src/contract/file-names.ts';
import {
  FILE_LIBRARY_PATH,
  FILE_THREAD_ID_MAX_LENGTH,
  FILE_UPLOAD_PATH,
  fileDeletedSchema,
  fileDeleteModeSchema,
  fileLinkBodySchema,
  fileReplacedSchema,
  fileStoredSchema,
  fileThreadLinkStateSchema,
  fileUsageSchema,
  LIBRARY_MATCHED_COLUMNS_MAX,
  libraryFileListSchema,
  libraryFileSchema,
  libraryListQuerySchema,
} from '../../../src/contract/files.ts';
import { plainLetters } from '../../find-by-words.ts';
import type { Routes } from '../../local-server.ts';
import type { BoxParts } from '../box-parts.ts';
import { type Asked, bytesBody, refuse, sendBytes } from '../checked-routes.ts';
import { refreshDashboards } from '../dashboards/refresh-dashboards.ts';
import { newIdentifier } from '../storage/new-identifier.ts';
import { columnsByFile, deleteDatasetsOf, usageOf } from './file-usage.ts';
import { createStoredFiles, type StoredFile } from './stored-files.ts';

const FILE = `${FILE_LIBRARY_PATH}/{fileId}`;
const THREAD_LINK = `${FILE}/threads/{threadId}`;

const MISSING = refuse(404, 'not_found');
const threadIdSchema = storableText(z.string().max(FILE_THREAD_ID_MAX_LENGTH));

/**
 * What a lookup needs of a request, so that handlers with different bodies and queries can share
 * the helpers below.
 */
type FileRequest = Pick<Asked<unknown, unknown, { readonly id: string }>, 'person' | 'params'>;

export function fileRoutes(parts: BoxParts): Routes {
  const { blobs, database, routes } = parts;
  const files = createStoredFiles(parts);

  const fileOf = ({ person, params }: FileRequest) => files.find(person.id, params.fileId ?? '');
  // Passes over files in the trash. Saving, replacing and linking go through here, while
  // restoring, deleting, unlinking and reading a file's record, usage or content use fileOf, which
  // finds those as well.
  const fileInUse = ({ person, params }: FileRequest) => files.findInUse(person.id, params.fileId ?? '');
  // The row is read again after the change, because the one passed in still holds the old values.
  // The change is called without its object, so keep and restore must not rely on this.
  const changed = (request: FileRequest, file: StoredFile | null, change: (file: StoredFile) => void) => {
    if (!file) return MISSING;
    change(file);
    return files.record(fileOf(request)!);
  };

  // Stores only a body that is present, within the size limit and within the person's quota,
  // checked in that order. Freed bytes are those the new content replaces: with 8 of 10 bytes
  // used, 5 of them by this file, 6 new bytes count as 1 more and fit.
  const withContent = <Stored>(
    { person, body: bytes }: { readonly person: { readonly id: string }; readonly body: Buffer | undefined },
    freedBytes: number,
    store: (bytes: Buffer) => Stored,
  ) => {
    if (!bytes) return refuse(400, 'empty_file');
    if (bytes.length > FILE_MAX_BYTES) return refuse(413, 'too_large');
    return files.hasRoom(person.id, bytes.length - freedBytes) ? store(bytes) : refuse(507, 'quota_exceeded');
  };

  return {
    [`POST ${FILE_UPLOAD_PATH}`]: routes.forPeople(
      { body: bytesBody.optional(), answer: fileStoredSchema, status: 201 },
      (asked) => {
        // The body is the file's bytes and nothing else, so the name travels in a header.
        const name = decodeFileName(asked.request.headers[FILE_NAME_HEADER]?.toString());
        if (name === null) return refuse(400, 'invalid_request', { message: `${FILE_NAME_HEADER} names no file` });
        return withContent(asked, 0, (bytes) => files.add(asked.person.id, name, bytes));
      },
    ),
    [`POST ${FILE}/versions`]: routes.forPeople(
      { body: bytesBody.optional(), answer: fileReplacedSchema, status: 201 },
      (asked) => {
        // The file is looked up before the content is checked, so a missing one gives 404 even
        // when the body is empty.
        const file = fileInUse(asked);
        if (!file) return MISSING;
        return withContent(asked, file.size_bytes, (bytes) =>
          database.atomically(() => {
            // Inside one atomic step, so that a failing refresh doesn't leave the new version
            // stored without it.
            const replaced = files.replace(file, bytes);
            // Unchanged bytes skip the refresh altogether. The answer carries an id only if
            // refreshDashboards reports that there is something to bring.
            const brings = !replaced.unchanged && refreshDashboards(database, asked.person.id, { ...file, bytes });
            return { ...replaced, refreshId: brings ? newIdentifier() : null };
          }),
        );
      },
    ),

    [`GET ${FILE_LIBRARY_PATH}`]: routes.forPeople(
      { query: libraryListQuerySchema, answer: libraryFileListSchema },
      ({ person, query: { view, q = '', threadId } }) => {
        const words = q.trim();
        const fits = searchFor(words);
        // Empty words fit every text. Without a search the map therefore stays empty, or each file
        // with tables would come with matched columns that nobody asked for.
        const columns = words ? columnsByFile(database, person.id) : new Map<string, string[]>();
        const found = files.all(person.id, view, threadId).flatMap((file) => {
          // Columns are tried before the name, so a file that fits by both still says which
          // columns matched.
          const matchedColumns = (columns.get(file.id) ?? []).filter(fits).slice(0, LIBRARY_MATCHED_COLUMNS_MAX);
          if (matchedColumns.length > 0) return { ...files.record(file), matchedColumns };
          return fits(file.name) ? files.record(file) : [];
        });
        // Cut only after the search, so that a match among older files isn't crowded out by newer
        // ones that don't fit.
        return { files: found.slice(0, LIBRARY_LIST_LIMIT) };
      },
    ),
    [`GET ${FILE}`]: routes.forPeople({ answer: libraryFileSchema }, (asked) => {
      const file = fileOf(asked);
      return file ? files.record(file) : MISSING;
    }),
    [`GET ${FILE}/usage`]: routes.forPeople({ answer: fileUsageSchema }, (asked) => {
      const file = fileOf(asked);
      return file ? usageOf(database, file.id) : MISSING;
    }),
    [`GET ${FILE}/content`]: routes.forPeople({}, (asked) => {
      const file = fileOf(asked);
      if (!file) return MISSING;
      // The same general content type goes with every file, whatever its name says.
      return sendBytes(blobs.get(file.sha256), {
        'content-type': 'application/octet-stream',
        [FILE_NAME_HEADER]: encodeFileName(file.name),
      });
    }),

    [`POST ${FILE}/save`]: routes.forPeople({ answer: libraryFileSchema }, (asked) =>
      changed(asked, fileInUse(asked), files.keep),
    ),
    [`POST ${FILE}/restore`]: routes.forPeople({ answer: libraryFileSchema }, (asked) =>
      changed(asked, fileOf(asked), files.restore),
    ),
    [`DELETE ${FILE}`]: routes.forPeople(
      { query: z.object({ mode: fileDeleteModeSchema }), answer: fileDeletedSchema },
      (asked) => {
        const file = fileOf(asked);
        if (!file) return MISSING;
        // Must come before the deletion: datasets whose versions are gone no longer count as
        // usage, and the answer is to tell what was affected.
        const usage = usageOf(database, file.id);
        database.atomically(() => {
          if (asked.query.mode === 'derived') deleteDatasetsOf(database, file.id);
          files.trash(file);
        });
        // Read again, since the row from before has no trash date yet.
        return { file: files.record(fileOf(asked)!), usage };
      },
    ),

    [`GET ${THREAD_LINK}`]: routes.forPeople({ answer: fileThreadLinkStateSchema }, (asked) => {
      const file = fileInUse(asked);
      return file ? { linked: files.isLinked(file, asked.params.threadId ?? '') } : MISSING;
    }),
    [`POST ${THREAD_LINK}`]: routes.forPeople({ body: fileLinkBodySchema.optional(), status: 204 }, (asked) => {
      // The table puts no foreign key on the thread id, so its length is checked here before it is
      // stored. The other two routes only compare it.
      const threadId = threadIdSchema.safeParse(asked.params.threadId);
      if (!threadId.success) return refuse(400, 'invalid_request');
      const file = fileInUse(asked);
      if (!file) return MISSING;
      return files.link(file, threadId.data, asked.body?.linkedBy ?? 'user');
    }),
    [`DELETE ${THREAD_LINK}`]: routes.forPeople({ status: 204 }, (asked) => {
      // A link can be removed from a file in the trash, too. Where there was no link the answer is
      // 404, so a repeated request doesn't succeed twice.
      const file = fileOf(asked);
      return file && files.unlink(file, asked.params.threadId ?? '') ? undefined : MISSING;
    }),
  };
}

/** Whether a text holds what was looked for, however it is written. */
function searchFor(words: string): (text: string) => boolean {
  // Worked out once, then compared with each name and column in the same plain form.
  const sought = plainLetters(words);
  return (text) => plainLetters(text).includes(sought);
}
