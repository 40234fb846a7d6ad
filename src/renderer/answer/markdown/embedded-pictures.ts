import { PICTURE_DATA_URL_LIMIT } from '../../../shared/data-url.ts';
import { hashText } from '../../../shared/hash-text.ts';

const LIFTED_FROM_CHARS = 4096;
const ALT_MAX_CHARS = 1000;

const MARKER = ';base64,';
const HEAD = `data:image/(?:png|jpeg|webp|gif)${MARKER}`;
const LINKED_HEAD = new RegExp(`\\]\\((${HEAD})`, 'g');
const WHOLE_HEAD = new RegExp(`^${HEAD}`);
const NOT_BASE64 = /[^A-Za-z\d+/]/g;
const TOKEN = /embedded-picture-(\d+)-[\da-z]+-[\da-z]+/g;
const WHOLE_TOKEN = new RegExp(`^${TOKEN.source}$`);

/** A text whose long pictures stand apart: in it they would be read again with each new word. */
export interface LiftedText {
  readonly markdown: string;
  /** By the index in their tokens. */
  readonly pictures: readonly string[];
}

/** Takes long pictures out of a text that grows, of which it reads again only a line that a picture may arrive in. */
export interface PictureLifter {
  add(more: string): void;
  lifted(): LiftedText;
}

const NO_PICTURES: LiftedText['pictures'] = [];

export function createPictureLifter(): PictureLifter {
  let done = '';
  /** No picture has been taken out of it yet. */
  let rest = '';
  /** The text's last word, or more of it: a marker may have begun there. */
  let ending = '';
  let hasMarker = false;
  let pictures = NO_PICTURES;
  /** The text ends within this picture. */
  let arriving: string | null = null;

  /** Gives back what follows the arriving picture. */
  function endPicture(more: string): string {
    if (arriving === null) return more;
    const end = endOfBody(more, 0);
    arriving += more.slice(0, end);
    if (end === more.length) return '';
    pictures = [...pictures.slice(0, -1), arriving];
    done += tokenOf(pictures.length - 1, arriving);
    arriving = null;
    return more.slice(end);
  }

  return {
    add(more) {
      const added = endPicture(more);
      if (added === '') return;
      rest += added;
      // Searching the whole rest would join it anew from all its words. A marker ends with a comma.
      hasMarker ||= added.includes(',') && (ending + added).includes(MARKER);
      ending = added.length < MARKER.length ? (ending + added).slice(1 - MARKER.length) : added;
      if (!hasMarker) return;
      let copiedTo = 0;
      for (const { start, end, url } of longPictures(rest)) {
        done += rest.slice(copiedTo, start);
        copiedTo = end;
        pictures = [...pictures, url];
        if (end === rest.length) arriving = url;
        else done += tokenOf(pictures.length - 1, url);
      }
      const lineStart = Math.max(copiedTo, rest.lastIndexOf('\n') + 1);
      done += rest.slice(copiedTo, lineStart);
      rest = rest.slice(lineStart);
      hasMarker = rest.includes(MARKER);
    },
    lifted: () => ({
      markdown: done + (arriving === null ? rest : `embedded-picture-${pictures.length - 1}-0-0`),
      pictures,
    }),
  };
}

export function liftEmbeddedPictures(text: string): LiftedText {
  const lifter = createPictureLifter();
  lifter.add(text);
  return lifter.lifted();
}

function* longPictures(text: string) {
  LINKED_HEAD.lastIndex = 0;
  for (let head = LINKED_HEAD.exec(text); head; head = LINKED_HEAD.exec(text)) {
    const start = head.index + 2;
    const bodyStart = LINKED_HEAD.lastIndex;
    const end = endOfBody(text, bodyStart);
    if (end - bodyStart >= LIFTED_FROM_CHARS && closesAltText(text, head.index)) {
      yield { start, end, url: text.slice(start, end) };
    }
    LINKED_HEAD.lastIndex = end;
  }
}

const LINKED_PICTURE = new RegExp(`\\]\\((?:${HEAD}[A-Za-z\\d+/]*={0,2}|${TOKEN.source})`, 'g');
const END_OF_IMAGE = /[ \t]*(?:"[^"\n]*"|'[^'\n]*')?[ \t]*\)/y;
const END_SO_FAR = /[ \t]*(?:"[^"\n]*(?:"|$)|'[^'\n]*(?:'|$))?[ \t]*(?:\)|$)/y;

/** A picture that breaks off is closed where it does, and can't be shown: what follows isn't a part of it. */
export function closeBrokenPictures(markdown: string, running: boolean): string {
  const rightEnd = running ? END_SO_FAR : END_OF_IMAGE;
  return markdown.replace(LINKED_PICTURE, (link, ...[, at]) => {
    rightEnd.lastIndex = at + link.length;
    return rightEnd.test(markdown) || !closesAltText(markdown, at) ? link : '](data:)';
  });
}

/** For text that is shown as it was written. */
export function putPicturesBack(text: string, pictures: LiftedText['pictures']): string {
  return text.replace(TOKEN, (token, index) => pictures[Number(index)] ?? token);
}

/** The address that an answer's picture is drawn from; empty when it may not be. */
export function answerUrlTransform(url: string, pictures: LiftedText['pictures']): string {
  const index = WHOLE_TOKEN.exec(url)?.[1];
  if (index !== undefined) {
    const picture = pictures[Number(index)] ?? '';
    return picture.length > PICTURE_DATA_URL_LIMIT ? '' : picture;
  }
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

function tokenOf(index: number, url: string): string {
  return `embedded-picture-${index}-${url.length.toString(36)}-${hashText(url).toString(36)}`;
}
