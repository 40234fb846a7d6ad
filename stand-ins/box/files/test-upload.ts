import { encodeFileName, FILE_NAME_HEADER } from '../../../src/contract/file-names.ts';
import { FILE_UPLOAD_PATH } from '../../../src/contract/files.ts';
import type { Ask } from '../open-test-box.ts';

/** Sends a file as the application does. */
export const upload = (ask: Ask, name: string, content: string | Uint8Array) =>
  ask(`POST ${FILE_UPLOAD_PATH}`, Buffer.from(content), { [FILE_NAME_HEADER]: encodeFileName(name) });

/** The id of the file that was taken in. */
export const uploaded = async (ask: Ask, name: string, content: string | Uint8Array): Promise<string> =>
  (await upload(ask, name, content)).body.fileId;
