export const DOCUMENT_MIME_PATTERN = /^[a-z]+\/[a-z0-9.+-]+$/;

/** The media type in a content type, without its parameters. */
export function documentMimeOf(value: unknown): string | null {
  if (typeof value !== 'string') return null;
  const mime = value.split(';', 1)[0]!.trim().toLowerCase();
  return DOCUMENT_MIME_PATTERN.test(mime) ? mime : null;
}
