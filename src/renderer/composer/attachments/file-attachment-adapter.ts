import { FILE_MAX_BYTES } from '../../../contract/file-limits.ts';
import { type Result, refusal, success } from '../../../shared/result.ts';
import { type Attachment, type AttachmentAdapter, reasonsOf } from '../../thread-runtime/attachment.ts';
import { type AttachedFile, READING, READY } from './attached-documents.ts';
import type { AttachedFiles } from './attached-files.ts';
import { fileOf, pictureStates } from './attached-pictures.ts';
import { factsOf } from './attachment-facts.ts';
import { waitForDocuments } from './document-wait.ts';
import {
  acceptAttribute,
  FOLDER_MIME,
  isPicture,
  type ModelCapabilities,
  routeForFile,
  whyNotTaken,
} from './file-types.ts';
import type { DocumentWait, SettledDocuments } from './message-preparation.ts';
import { readAsDataUrl } from './read-as-data-url.ts';
import { cancelReading, NOT_READ } from './read-through-server.ts';

const EMPTY_FILE = 'Файл пустой.';
const BYTES_IN_MEGABYTE = 1024 * 1024;
const TOO_LARGE_FILE = `Файл больше ${FILE_MAX_BYTES / BYTES_IN_MEGABYTE} МБ — Orvanta его не примет. Разбейте выгрузку или уберите лишние колонки.`;
const TEMPORARY_NO_FILES = 'Во временном чате файлы и картинки не прикрепляются';
const NOTHING_READ = 'Сервер сейчас не читает документы, а выбранная модель не видит картинок';

const UNKNOWN_MIME = 'application/octet-stream';

interface AdapterContext {
  readonly files: AttachedFiles;
  /** Of the model that the next message goes to. */
  capabilities(): ModelCapabilities;
  temporary(): boolean;
}

interface FileAttachmentAdapter extends AttachmentAdapter {
  /** What left with the message before it was ready: files, and the texts of documents. Null when it waits for none. */
  waitFor(attachments: readonly Attachment[]): DocumentWait | null;
}

/**
 * Documents go to the server as soon as they are attached, which makes text of them; pictures go to a model that sees them
 * as they are. What neither takes waits beside the text, in case another model is chosen.
 */
export function createFileAttachmentAdapter(context: AdapterContext): FileAttachmentAdapter {
  const { files, capabilities, temporary: isTemporary } = context;
  const { documents, pictures } = files;
  const accepted = () => (isTemporary() ? '' : acceptAttribute(capabilities(), files.convertible()));

  /** Also one that an earlier page attached, if the server holds it. */
  function documentOf({ id, type, name }: Attachment, [fileId]: readonly string[] = []) {
    const known = documents.get(id);
    return known || type !== 'document' || fileId === undefined
      ? known
      : documents.attach(id, { name, file: null, fileId });
  }

  /** Also one that an earlier page attached, or that the server couldn't bring so far. */
  function pictureOf(attachment: Attachment, [fileId]: readonly string[] = []) {
    const { id, type, file, content, status } = attachment;
    const known = pictures.get(id);
    const isMissing = type === 'image' && !file && !content && (!known || status.type === 'incomplete');
    return isMissing && fileId !== undefined ? pictures.bringBack(attachment, fileId) : known;
  }

  async function sendPicture(attachment: Attachment): Promise<Result<AttachedFile>> {
    const { id, name, contentType, content } = attachment;
    const picture = pictures.get(id);
    const reason = whyNotTaken(attachment, capabilities());
    if (reason !== null) return refusal(reason);
    const file = await fileOf(attachment, picture);
    if (file?.ok === false) return file;
    try {
      const image = content ?? (await pictureContent(name, file?.value, contentType));
      const fileId = (await picture?.fileId) ?? null;
      const sent = { ...plain(attachment), status: { type: 'complete' }, content: image } as const;
      return success(fileId === null ? sent : { ...sent, fileIds: [fileId] });
    } catch {
      return refusal(NOT_READ);
    }
  }

  async function send(attachment: Attachment): Promise<Result<AttachedFile>> {
    if (isTemporary()) return refusal(TEMPORARY_NO_FILES);
    const { id, status } = attachment;
    const document = documents.get(id);
    if (document) return document.forMessage(attachment);
    if (status.type !== 'incomplete') return sendPicture(attachment);
    return success({ ...plain(attachment), status: { type: 'complete' }, leftOut: status.message ?? NOT_READ });
  }

  /** Their message left the composer with its view, while they were on their way to the server. */
  function waitForFiles(attachments: readonly Attachment[]): DocumentWait {
    const names = attachments.flatMap(({ status, name }) => (status.type === 'complete' ? [] : name));
    const stop = new AbortController();
    const settle = async (): Promise<SettledDocuments> => {
      const made = await Promise.all(
        attachments.map(async (attachment) => {
          const { status, name } = attachment;
          const file = status.type === 'complete' ? success(attachment) : await send(attachment);
          return { name, file };
        }),
      );
      const ready = made.flatMap(({ file }) => (file.ok ? file.value : []));
      const refused = reasonsOf(made.flatMap(({ name, file }) => (file.ok ? [] : { name, reason: file.reason })));
      if (refused.length > 0) return { ready, failed: [], refused: refused.join(' ') };
      const texts = stop.signal.aborted ? null : waitForDocuments(documents, ready);
      if (texts) stop.signal.addEventListener('abort', texts.cancel);
      return texts ? texts.settled : { ready, failed: [] };
    };
    return { names, documents: false, settled: settle(), cancel: () => stop.abort() };
  }

  return {
    get accept() {
      return accepted();
    },
    get refusal() {
      if (isTemporary()) return TEMPORARY_NO_FILES;
      return accepted() === '' ? NOTHING_READ : null;
    },
    async *add({ file }) {
      if (isTemporary()) throw new Error('A temporary chat takes no attachments');
      // A picture waits for a model that sees it.
      const routed =
        routeForFile(file, capabilities(), files.convertible()) ?? routeForFile(file, { acceptsImage: true }, []);
      const id = crypto.randomUUID();
      const attachment: Attachment = {
        id,
        type: routed?.route === 'convert' ? 'document' : isPicture(file) ? 'image' : 'file',
        name: file.name,
        contentType: routed?.mime ?? (file.type || UNKNOWN_MIME),
        file,
        status: READY,
      };
      const isEmpty = file.size === 0 && file.type !== FOLDER_MIME;
      const refused = isEmpty ? EMPTY_FILE : file.size > FILE_MAX_BYTES ? TOO_LARGE_FILE : null;
      if (refused !== null) {
        yield { ...attachment, status: { type: 'incomplete', reason: 'error', message: refused } };
        return;
      }
      const source = { name: file.name, file, fileId: null };
      const document = routed?.route === 'convert' ? documents.attach(id, source) : null;
      const picture = routed?.route === 'prompt' ? pictures.attach(id, file) : null;
      // Files that are chosen together stand in their order: the first state of each comes at once.
      yield document ? { ...attachment, status: READING } : attachment;
      if (document) yield* document.states(attachment);
      if (picture) yield* pictureStates(picture, attachment);
    },
    async *takeBack(attachment) {
      const { content } = attachment;
      const { leftOut, fileIds } = factsOf(attachment);
      const waiting = { ...plain(attachment), ...(fileIds && { fileIds }) };
      const document = documentOf(attachment, fileIds);
      const picture = pictureOf(attachment, fileIds);
      if (document) {
        // It may have been refused before.
        document.readAgain();
        yield { ...waiting, status: READING };
        yield* document.states({ ...waiting, status: READY });
      } else if (leftOut !== undefined) {
        yield { ...waiting, status: { type: 'incomplete', reason: 'error', message: leftOut } };
      } else if (content?.some(({ type }) => type === 'image')) yield { ...waiting, status: READY, content };
      else if (picture) {
        if (!waiting.file) yield { ...waiting, status: READING };
        yield* pictureStates(picture, { ...waiting, status: READY });
      }
    },
    send,
    waitFor(attachments) {
      const isReady = attachments.every(({ status }) => status.type === 'complete');
      return isReady ? waitForDocuments(documents, attachments) : waitForFiles(attachments);
    },
    async remove({ id }) {
      if (pictures.remove(id)) await cancelReading(id);
      else documents.remove(id);
    },
  };
}

/** Without what was known of it so far. */
const plain = ({ id, type, name, contentType, file }: Attachment) => ({
  ...{ id, type, name, contentType },
  ...(file && { file }),
});

async function pictureContent(filename: string, file: File | undefined, type: string) {
  if (!file) throw new Error('The picture has no file');
  // One that nobody can draw would be refused by the model with every later message of the chat, too.
  (await createImageBitmap(file)).close();
  // The system may have declared it as something else.
  return [{ type: 'image', image: await readAsDataUrl(file.slice(0, file.size, type)), filename }] as const;
}
