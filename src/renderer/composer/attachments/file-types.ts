import { documentMimeOf } from '../../../contract/document-mime.ts';
import { IMAGE_MIMES, isPictureType } from '../../pictures/picture-types.ts';
import type { Attachment } from '../../thread-runtime/attachment.ts';

/** For files whose type the system doesn't know, or declares as something else. */
const EXTENSION_MIMES: Readonly<Record<string, string>> = {
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.webp': 'image/webp',
  '.gif': 'image/gif',
  '.docx': 'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
  '.doc': 'application/msword',
  '.xlsx': 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
  '.xlsm': 'application/vnd.ms-excel.sheet.macroenabled.12',
  '.xls': 'application/vnd.ms-excel',
  '.pptx': 'application/vnd.openxmlformats-officedocument.presentationml.presentation',
  '.ppt': 'application/vnd.ms-powerpoint',
  '.pdf': 'application/pdf',
  '.rtf': 'application/rtf',
  '.odt': 'application/vnd.oasis.opendocument.text',
  '.ods': 'application/vnd.oasis.opendocument.spreadsheet',
  '.odp': 'application/vnd.oasis.opendocument.presentation',
  '.txt': 'text/plain',
  '.md': 'text/markdown',
  '.markdown': 'text/markdown',
  '.csv': 'text/csv',
  '.tsv': 'text/tab-separated-values',
  '.html': 'text/html',
  '.htm': 'text/html',
  '.json': 'application/json',
  '.xml': 'application/xml',
  '.eml': 'message/rfc822',
};

/** What the server is taken to read until it says so itself: it refuses the rest in its own words. */
export const KNOWN_DOCUMENT_MIMES = [...new Set(Object.values(EXTENSION_MIMES))].filter((mime) => !isPictureType(mime));

/** What the system calls a folder's type. */
export const FOLDER_MIME = 'inode/directory';

export interface ModelCapabilities {
  readonly acceptsImage: boolean;
}

/** "prompt" goes to the model as it is, "convert" as the text that the server makes of it. */
type FileRoute = 'prompt' | 'convert';

function routeForMime(
  mime: string,
  { acceptsImage }: ModelCapabilities,
  convertible: readonly string[],
): FileRoute | null {
  if (isPictureType(mime)) return acceptsImage ? 'prompt' : null;
  return convertible.includes(mime) ? 'convert' : null;
}

export function routeForFile(
  { name, type }: Pick<File, 'name' | 'type'>,
  capabilities: ModelCapabilities,
  convertible: readonly string[],
): { readonly route: FileRoute; readonly mime: string } | null {
  if (type === FOLDER_MIME) return null;
  for (const mime of [documentMimeOf(type), EXTENSION_MIMES[extensionOf(name)]]) {
    const route = mime && routeForMime(mime, capabilities, convertible);
    if (route) return { route, mime };
  }
  return null;
}

/** Why no message takes the file along as things stand; null when the model gets it, or its text. */
export function whyNotTaken(
  { type, contentType }: Pick<Attachment, 'type' | 'contentType'>,
  { acceptsImage }: ModelCapabilities,
): string | null {
  if (type === 'document') return null;
  if (isPictureType(contentType)) return acceptsImage ? null : 'эта модель не видит картинок, выберите другую.';
  if (contentType === FOLDER_MIME) return 'это папка, прикрепите файлы из неё.';
  return 'такие файлы Orvanta не читает, их нужно убрать.';
}

export function isPicture({ name, type }: Pick<File, 'name' | 'type'>): boolean {
  return type.startsWith('image/') || isPictureType(EXTENSION_MIMES[extensionOf(name)] ?? '');
}

/** For the file chooser; empty when nothing can be attached. */
export function acceptAttribute({ acceptsImage }: ModelCapabilities, convertible: readonly string[]): string {
  const documents = convertible.filter((mime) => !isPictureType(mime));
  const mimes = new Set([...(acceptsImage ? IMAGE_MIMES : []), ...documents]);
  const extensions = Object.entries(EXTENSION_MIMES).flatMap(([extension, mime]) => (mimes.has(mime) ? extension : []));
  return [...mimes, ...extensions].join(',');
}

function extensionOf(name: string): string {
  const dot = name.lastIndexOf('.');
  return dot === -1 ? '' : name.slice(dot).toLowerCase();
}
