/*
 * Sends a file of the chat's folder to the server in two steps that share two maps, keyed by
 * session and real path. `find` checks the path, remembers the file's identity and returns the
 * file as a question; `take` uses that entry up, reads the bytes if they are still of the same
 * file, stores them and links them to the chat. A file that was stored but not linked waits in the
 * second map, where a later `find` picks it up without a new question. Once a file is linked,
 * trouble with its contents changes only the wording of the answer.
 */
import { FILE_MAX_BYTES } from '../../../contract/file-limits.ts';
import type { LibraryFileRef } from '../../../contract/tool-names.ts';
import { createRecentMap } from '../../../shared/recent-map.ts';
import type { BoxLibrary } from '../../server/library/box-library.ts';
import type { LibraryAnswer, LibraryTool } from './library-tool.ts';
import { type FileIdentity, type FoundFile, findLocalFile, isSameFile, readShown } from './local-file.ts';
import { type ContentsDeps, readContents } from './read-contents.ts';

const FILES_REMEMBERED = 64;
const BYTES_IN_MEGABYTE = 1024 * 1024;

/**
 * Worked out from the limit that findLocalFile checks, so the text follows it: 50 * 1024 * 1024
 * bytes read as 50 MB.
 */
const TOO_LARGE = `This file is larger than ${FILE_MAX_BYTES / BYTES_IN_MEGABYTE} MB, the most the server takes. Tell the person to split it or to save a smaller export.`;
const UNREADABLE =
  'Orvanta could not read this file from the disk. Tell the person; it may be locked by another program or not downloaded.';
/**
 * findLocalFile hands one of these back as its reason, and it goes to the model as it stands.
 */
const UPLOAD_TEXTS = {
  noFolder:
    'This chat has no working folder, so there is no file to upload from it. Ask the person to open a folder for this chat or to attach the file to the message.',
  badPath: "path must be the path of one file inside the chat's working folder.",
  outside:
    "This path is outside the chat's working folder, so the file cannot be uploaded. Only files inside the folder can be; ask the person if you need another file.",
  notFound: "There is no file at this path in the chat's working folder. List the folder to find the right name.",
  notAFile: 'This path is a folder, not a file. Give the path of one file inside it.',
  empty: 'This file is empty; there is nothing to upload.',
  tooLarge: TOO_LARGE,
  unreadable: UNREADABLE,
};
/**
 * The keys are the reasons that readShown refuses with. `changed` also answers a `take` that no
 * question came before.
 */
const NOT_SENT = {
  unreadable: UNREADABLE,
  changed:
    'The file changed on the disk after the person was asked about it, so it was not uploaded. Ask again with files_upload_local if it is still needed.',
};
const NOT_STORED = {
  too_large: TOO_LARGE,
  unreachable: 'Orvanta could not reach the server to upload the file. Try again in a moment.',
  refused: 'The server did not accept this file. Tell the person.',
};
const STOPPED = 'The call was stopped, so the file was not uploaded.';
const LINK_FAILED = 'The file was uploaded, but Orvanta could not attach it to this chat. Try again in a moment.';
const STILL_PREPARING =
  'The server is still preparing it, so its contents are not available yet. Read it again in a minute with files_read and this fileId (for a table, orvanta.files() in run_python shows when it is ready); do not tell the person the file is too large.';

export interface LocalUploadDeps extends ContentsDeps {
  /** The person's folder that the chat works with. */
  workingFolder(sessionID: string, directory: string): Promise<string | null>;
  readonly store: BoxLibrary['store'];
  readonly link: BoxLibrary['link'];
  /** The chat has another file. */
  onLinked(threadId: string): void;
}

/** One that the server has, but the chat doesn't yet. */
interface StoredFile extends LibraryFileRef {
  /**
   * The file as it was on the disk at `take`, with its modification time, for a later `find` to
   * compare with.
   */
  readonly from: FoundFile;
}

/** Stores a file of the chat's folder on the server: what is sent is the file that the person was asked about. */
export function createLocalUpload(deps: LocalUploadDeps): LibraryTool {
  // What the person was asked about. An entry is good for one `take`, so one agreement never
  // covers two uploads.
  const shown = createRecentMap<string, FileIdentity>(FILES_REMEMBERED);
  const unlinked = createRecentMap<string, StoredFile>(FILES_REMEMBERED);

  // Keeps `unlinked` in step with the outcome: a link removes the entry, anything else writes it,
  // also when it was there already. A caller that wants to give the file up must therefore delete
  // the entry after this call.
  async function attach(key: string, file: StoredFile, chat: string): ReturnType<BoxLibrary['link']> {
    const linked = await deps.link(file.fileId, chat);
    if (linked === 'linked') {
      unlinked.delete(key);
      deps.onLinked(chat);
    } else unlinked.set(key, file);
    return linked;
  }

  // To be called only after a successful link, since the answer says that the file is attached.
  async function tellOf({ fileId, name }: StoredFile, signal: AbortSignal): Promise<LibraryAnswer> {
    const contents = await readContents(deps, { fileId, name }, signal);
    const told = contents.ok ? contents.value : withoutContents(contents.reason);
    return {
      output: `The file «${name}» from the working folder is now on the server as ${fileId} and attached to this chat. ${told}`,
      metadata: { libraryFile: { fileId, name } },
    };
  }

  return async (call) => {
    const { sessionID, directory, step, args, signal } = call;
    if (step === undefined) return { error: UPLOAD_TEXTS.badPath };
    const folder = directory === undefined ? null : await deps.workingFolder(sessionID, directory);
    if (folder === null) return { error: UPLOAD_TEXTS.noFolder };
    // Looked up anew at both steps. If the path leads to another real file by the time of `take`,
    // the key differs too and no agreement is found.
    const found = await findLocalFile(folder, args.path, UPLOAD_TEXTS);
    if (!found.ok) return { error: found.reason };
    const { file, identity } = found.value;
    // By the real path, so that two spellings or a link share one entry. A path can't hold a NUL,
    // so the two parts can't run into each other.
    const key = `${sessionID}\0${file.localPath}`;

    if (step === 'find') {
      // The person has agreed to this very file before: only the chat still lacks it.
      const stored = unlinked.get(key);
      if (stored && isUnchanged(stored.from, found.value)) {
        const linked = await attach(key, stored, sessionID);
        if (linked === 'linked') return tellOf(stored, signal);
        // The entry stays in `unlinked`, so the next `find` tries the link again.
        if (linked === 'unreachable') return { error: LINK_FAILED };
        // Deleted from the server meanwhile.
        unlinked.delete(key);
      }
      // Overwrites an earlier question about the same path: the latest `find` is what counts.
      shown.set(key, identity);
      return { output: '', local: file };
    }

    const agreed = shown.get(key);
    // Before anything that can fail, and with no await since the lookup: a failed read, a stop or
    // a refusal by the server each need a new question, and of two calls at once only one gets the
    // agreement.
    shown.delete(key);
    if (!agreed) return { error: NOT_SENT.changed };
    // Compared with what the person agreed to, not with what was found a moment ago, so growth
    // between question and answer is noticed.
    const content = await readShown(file.localPath, agreed);
    if (!content.ok) return { error: NOT_SENT[content.reason] };
    // Stopped by the person, who doesn't expect the file to leave any more.
    if (signal.aborted) return { error: STOPPED };
    const stored = await deps.store(content.value, file.name);
    if (!stored.ok) return { error: NOT_STORED[stored.reason] };
    const kept = { fileId: stored.value, name: file.name, from: found.value };
    return (await attach(key, kept, sessionID)) === 'linked' ? tellOf(kept, signal) : { error: LINK_FAILED };
  };
}

/**
 * A file rewritten in place can keep its device, inode and size, as when 100,5 becomes 200,5. The
 * time, in nanoseconds, tells such a change.
 */
const isUnchanged = (one: FoundFile, other: FoundFile) =>
  isSameFile(one.identity, other.identity) && one.changedNs === other.changedNs;

/**
 * Two of the reasons mean that waiting helps, so the model is told to read again; a reason without
 * words of its own is named in brackets.
 */
function withoutContents(reason: string): string {
  if (reason === 'preparing' || reason === 'converter_unavailable') return STILL_PREPARING;
  if (reason === 'cut') return 'Orvanta could not read its contents whole, so none of them are shown; tell the person.';
  return `Orvanta could not read its contents yet (${reason}); check orvanta.files() in run_python, or tell the person.`;
}
