/*
 * Sends the bytes of a picked file as a new version of a library file and translates the reply
 * into a result. The id, the choice, the size and the reading are settled in this order, and a
 * refusal at one of them ends the call before the request. After it, only status 201 counts as
 * stored.
 */
import { readFile, stat } from 'node:fs/promises';
import { FILE_MAX_BYTES } from '../../contract/file-limits.ts';
import {
  type FileReplaced,
  type FileUploadFailureCode,
  fileIdSchema,
  fileReplacedSchema,
  fileUploadFailureCodeSchema,
  fileVersionsPath,
} from '../../contract/files.ts';
import { isJsonObject } from '../../contract/json-object.ts';
import { type Result, refusal, success } from '../../shared/result.ts';
import type { ServerSession } from '../server/connection/server-session.ts';

const REPLACE_TIMEOUT_MS = 90_000;

export interface ReplaceLibraryFileDeps {
  /** Null when the person chooses none. */
  pick(): Promise<string | null>;
  readonly post: ServerSession['postBytes'];
  /** Learns what the server has now. */
  onStored(bytes: Uint8Array): Promise<void>;
}

type Refused =
  | 'not_found'
  | 'cancelled'
  | 'empty'
  | 'too_large'
  | 'unreadable'
  | 'unreachable'
  | 'quota_exceeded'
  | 'storage_unavailable'
  | 'refused';

/**
 * A known code without an entry here ends as `refused`.
 */
const UPLOAD_REFUSALS: Readonly<Partial<Record<FileUploadFailureCode, Refused>>> = {
  quota_exceeded: 'quota_exceeded',
  too_large: 'too_large',
  storage_unavailable: 'storage_unavailable',
  empty_file: 'empty',
};

/** Makes a file that the person picks the new version of a library file. */
export async function replaceLibraryFile(
  { pick, post, onStored }: ReplaceLibraryFileDeps,
  fileId: string,
): Promise<Result<FileReplaced, Refused>> {
  if (!fileIdSchema.safeParse(fileId).success) return refusal('not_found');
  const path = await pick();
  if (path === null) return refusal('cancelled');
  // Covers both looking up the size and reading, for instance when the file has vanished since it
  // was picked.
  const picked = await readPicked(path).catch(() => refusal('unreadable'));
  if (!picked.ok) return picked;

  const headers = { 'content-type': 'application/octet-stream' };
  const bytes = picked.value;
  const reply = await post(fileVersionsPath(fileId), bytes, headers, REPLACE_TIMEOUT_MS);
  if (reply.outcome !== 'response') return refusal('unreachable');
  if (reply.status === 404) return refusal('not_found');
  if (reply.status !== 201) return refusal(uploadRefusal(reply.status, reply.body));
  // Comes before the body is checked, because the status already says that the server has these
  // bytes. If this rejects, the whole call rejects, although the version is stored.
  await onStored(bytes);
  const replaced = fileReplacedSchema.safeParse(reply.body);
  return replaced.success ? success(replaced.data) : refusal('unreachable');
}

async function readPicked(path: string): Promise<Result<Uint8Array, 'empty' | 'too_large'>> {
  // The size is looked up first so that a file above the limit isn't read into memory. One of
  // exactly `FILE_MAX_BYTES` still passes.
  const { size } = await stat(path);
  if (size === 0) return refusal('empty');
  return size > FILE_MAX_BYTES ? refusal('too_large') : success(await readFile(path));
}

function uploadRefusal(status: number, body: unknown): Refused {
  const code = fileUploadFailureCodeSchema.safeParse(isJsonObject(body) ? body.error : null);
  if (code.success) return UPLOAD_REFUSALS[code.data] ?? 'refused';
  // Without a known code, a 502 with an HTML page counts as a server out of reach, a 418 as its
  // refusal.
  return status >= 500 ? 'unreachable' : 'refused';
}
