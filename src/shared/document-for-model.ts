import { FILE_ID_PATTERN } from '../contract/file-id.ts';

const GAP = '[\\s\\u200b-\\u200d\\u2060\\ufeff]*';
/** Where something begins that a model could take for the start or the end of a document. */
const DOCUMENT_TAG = new RegExp(`[<＜](?=${GAP}(?:/${GAP})?document(?![\\p{L}\\p{N}_-]))`, 'giu');

export interface DocumentForModel {
  /** 12 hexadecimal digits. */
  readonly id: string;
  readonly name: string;
  readonly markdown: string;
  /** What the text was made of, on the server. */
  readonly fileIds: readonly string[];
}

/** An attached document as it stands in a message. Whatever it says, it can't end itself or begin another one. */
export function documentForModel({ id, name, markdown, fileIds }: DocumentForModel): string {
  const known = fileIds.filter((fileId) => FILE_ID_PATTERN.test(fileId));
  const files = known.length > 0 ? ` files="${known.join(' ')}"` : '';
  const body = markdown.replace(DOCUMENT_TAG, '&lt;');
  return `<document id="${id}" name="${attributeOf(name)}"${files}>\n${body}\n${documentEnd(id)}`;
}

export const documentEnd = (id: string): string => `</document id="${id}">`;

const attributeOf = (name: string) =>
  name
    .replace(/[\p{Cc}\p{Zl}\p{Zp}]/gu, ' ')
    .replace(/\p{Cf}/gu, '')
    .replace(/\s+/g, ' ')
    .trim()
    .replaceAll('&', '&amp;')
    .replaceAll('"', '&quot;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;');
