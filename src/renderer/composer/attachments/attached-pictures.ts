import { type Result, refusal, success } from '../../../shared/result.ts';
import type { Attachment } from '../../thread-runtime/attachment.ts';
import { type AttachedFile, READY } from './attached-documents.ts';
import { fetchStored, NOT_READ, storeOriginal } from './read-through-server.ts';

/** The pictures that the person has attached since they signed in. The server keeps the files that they came from. */
export interface AttachedPictures {
  attach(id: string, file: File): AttachedPicture;
  /** Has the server give one back that an earlier page has attached. */
  bringBack(picture: Attachment, fileId: string): AttachedPicture;
  get(id: string): AttachedPicture | null;
  /** False when there is none. */
  remove(id: string): boolean;
}

export interface AttachedPicture {
  /** The server's name for its file; null when it doesn't hold it. */
  readonly fileId: Promise<string | null>;
  /** Of one that is brought back; any other has its file with it. */
  readonly file?: Promise<Result<File>>;
}

export function createAttachedPictures(): AttachedPictures {
  const pictures = new Map<string, AttachedPicture>();
  const keep = (id: string, picture: AttachedPicture) => {
    pictures.set(id, picture);
    return picture;
  };
  const isWanted = (id: string) => () => pictures.has(id);
  return {
    attach: (id, file) => keep(id, { fileId: storeOriginal(file, id, isWanted(id)) }),
    bringBack: ({ id, name, contentType }, fileId) =>
      keep(id, {
        fileId: Promise.resolve(fileId),
        file: fetchStored({ name, contentType, fileId }, isWanted(id)),
      }),
    get: (id) => pictures.get(id) ?? null,
    remove: (id) => pictures.delete(id),
  };
}

/** The file of an attached picture, also while the server still brings it. */
export async function fileOf(
  { file, name, contentType }: Attachment,
  picture: AttachedPicture | null,
): Promise<Result<File> | null> {
  if (!file) return (await picture?.file) ?? null;
  if (await isReadable(file)) return success(file);
  const fileId = (await picture?.fileId) ?? null;
  return fileId === null ? refusal(NOT_READ) : fetchStored({ name, contentType, fileId }, () => true);
}

/** False once it has been changed or deleted on the disk. */
function isReadable(file: File): Promise<boolean> {
  const start = file.slice(0, 1).arrayBuffer();
  return start.then(
    () => true,
    () => false,
  );
}

/** How a picture shows beside the text of a message once it is there, and once the server holds it. */
export async function* pictureStates(picture: AttachedPicture, attachment: Attachment): AsyncGenerator<AttachedFile> {
  const file = await fileOf(attachment, picture);
  if (file?.ok === false) {
    yield { ...attachment, status: { type: 'incomplete', reason: 'error', message: file.reason } };
    return;
  }
  const fileId = await picture.fileId;
  yield {
    ...attachment,
    status: READY,
    ...(file && { file: file.value }),
    ...(fileId !== null && { fileIds: [fileId] }),
  };
}
