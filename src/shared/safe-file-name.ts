import { utf8ByteLength } from '../contract/utf8.ts';

/** Longest name without its extension, in UTF-8 bytes: file systems allow 255 for the whole. */
export const NAME_BYTES = 200;

// Joiners hold emoji and some scripts' letters together.
const INVISIBLE = /(?![\u200c\u200d])\p{Cf}/gu;
const NOT_IN_NAMES = /[\p{Cc}\s<>:"/\\|?*]+/gu;
// The look behind keeps a long run of dots inside the text from being tried from each of its places.
const DOTS_AND_BLANKS_AROUND = /^[.\s]+|(?<![.\s])[.\s]+$/g;
const WINDOWS_DEVICE = /^(?:con|prn|aux|nul|(?:com|lpt)[0-9¹²³]|conin\$|conout\$|clock\$)\s*(?:\.|$)/i;

const graphemes = new Intl.Segmenter(undefined, { granularity: 'grapheme' });

/** A name that every system takes for a file, made of any text; the extension comes with its dot. */
export function safeFileName(stem: string, extension: string, fallback: string): string {
  const clean = stem.replace(INVISIBLE, '').replace(NOT_IN_NAMES, ' ').replace(DOTS_AND_BLANKS_AROUND, '');
  const name = clipped(clean).replace(DOTS_AND_BLANKS_AROUND, '') || fallback;
  return `${WINDOWS_DEVICE.test(name) ? '_' : ''}${name}${extension}`;
}

/** As many whole characters as fit, as a person counts them. */
function clipped(text: string): string {
  let clip = '';
  let bytes = 0;
  // Each unit is at least a byte, so what lies further can't fit; the segmenter is slow on long texts.
  for (const { segment } of graphemes.segment(text.slice(0, NAME_BYTES + 1))) {
    bytes += utf8ByteLength(segment);
    if (bytes > NAME_BYTES) break;
    clip += segment;
  }
  return clip;
}
