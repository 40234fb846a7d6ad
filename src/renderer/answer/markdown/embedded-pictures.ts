import { PICTURE_DATA_URL_LIMIT } from '../../../shared/data-url.ts';
import { hashText } from '../../../shared/hash-text.ts';

const LIFTED_FROM_CHARS = 4096;
const ALT_MAX_CHARS = 1000;

const HEAD = 'data:image/(?:png|jpeg|webp|gif);base64,';
const LINKED_HEAD = new RegExp(`\\]\\((${HEAD})`, 'g');
const WHOLE_HEAD = new RegExp(`^${HEAD}`);
const NOT_BASE64 = /[^A-Za-z\d+/]/g;
const END_OF_IMAGE = /[ \t]*(?:"[^"\n]*"|'[^'\n]*')?[ \t]*\)/y;
const TOKEN = /^embedded-picture-(\d+)-[\da-z]+-[\da-z]+$/;

interface LiftedAnswer {
  readonly markdown: string;
  /** The pictures by the index in their tokens; null for one that can't be shown. */
  readonly pictures: readonly (string | null)[];
}

const NO_PICTURES: LiftedAnswer['pictures'] = [];

/** Takes long pictures out of the text, where they would be read again with each new word. */
export function liftEmbeddedPictures(source: string, running = false): LiftedAnswer {
  const pictures: (string | null)[] = [];
  let markdown = '';
  let copiedTo = 0;
  for (const match of source.matchAll(LINKED_HEAD)) {
    if (!closesAltText(source, match.index)) continue;
    const start = match.index + 2;
    const bodyStart = match.index + match[0].length;
    const end = endOfBody(source, bodyStart);
    END_OF_IMAGE.lastIndex = end;
    const cutOff = !END_OF_IMAGE.test(source) && !(running && end === source.length);
    if (!cutOff && end - bodyStart < LIFTED_FROM_CHARS) continue;
    const url = source.slice(start, end);
    markdown += `${source.slice(copiedTo, start)}embedded-picture-${pictures.length}-${fingerprint(url)}${cutOff ? ')' : ''}`;
    copiedTo = end;
    pictures.push(cutOff || url.length > PICTURE_DATA_URL_LIMIT ? null : url);
  }
  if (pictures.length === 0) return { markdown: source, pictures: NO_PICTURES };
  return { markdown: markdown + source.slice(copiedTo), pictures };
}

/** The address that an answer's picture is drawn from; empty when it may not be. */
export function answerUrlTransform(url: string, pictures: LiftedAnswer['pictures']): string {
  const index = TOKEN.exec(url)?.[1];
  if (index !== undefined) return pictures[Number(index)] ?? '';
  if (url.startsWith('data:')) return isEmbeddedPicture(url) ? url : '';
  return /^https?:/i.test(url) ? url : '';
}

function isEmbeddedPicture(url: string): boolean {
  const bodyStart = WHOLE_HEAD.exec(url)?.[0].length;
  if (bodyStart === undefined || url.length > PICTURE_DATA_URL_LIMIT) return false;
  return url.length > bodyStart && url[bodyStart] !== '=' && endOfBody(url, bodyStart) === url.length;
}

function closesAltText(source: string, bracket: number): boolean {
  return /!\[[^\]\n]*$/.test(source.slice(Math.max(0, bracket - ALT_MAX_CHARS - 2), bracket));
}

function endOfBody(source: string, start: number): number {
  // Megabytes would be too much for one greedy match.
  NOT_BASE64.lastIndex = start;
  let end = NOT_BASE64.exec(source)?.index ?? source.length;
  for (let padding = 0; padding < 2 && source[end] === '='; padding += 1) end += 1;
  return end;
}

function fingerprint(url: string): string {
  return `${url.length.toString(36)}-${hashText(url).toString(36)}`;
}
