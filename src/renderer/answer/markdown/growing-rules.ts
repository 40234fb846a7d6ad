import type { MarkdownIt, StateInline } from 'markdown-it';

/** A bracket may still become a link; one that takes longer than this is text. */
const HELD_BRACKET_CHARS = 80;
const LINK_TARGET_BEGUN = /^(?:|\[[\w.-]{0,40}|\(\s*(?:<[^<>]*>?|(?:[^\s()<]|\([^\s()]*\)?)*)(?:\s+["'][^"']*["']?)?)$/;
const LONG_PICTURE_BEGUN = /^\((embedded-picture-[\da-z-]+)/;
/** One letter after another bracket is a place in a list: `row[i][j]`. */
const LINK_BY_LABEL = /^!?\[([^[\]]*\p{L}[^[\]]*)\]\[(?:\d{1,3}|[\w.-]{2,40})?\]/u;
const HALF_MARKS = /(?<!\\)(?:[*_~`\\]+|<[^\s<>]*|<(?:br|su[bp]|u)\s[^<>]*|&#?\w{0,12})$/i;

/** The text of a growing phrase without marks at its end: there they would close what is closed there anyway. */
export const withoutHalfMarks = (text: string) => text.replace(HALF_MARKS, '');

/** In a phrase that still grows, what has been opened counts as closed at its end, so that no mark shows. */
export function closeWhatGrows(phrases: MarkdownIt): void {
  phrases.inline.ruler.before('backticks', 'growing_code', growingCode);
  phrases.inline.ruler.push('growing_link', growingLink);
  phrases.inline.ruler.push('link_to_come', linkToCome);
  phrases.inline.ruler2.after('balance_pairs', 'growing_emphasis', closeEmphasis);
}

const atGrowingEnd = (state: StateInline) => state.env.growing === true && state.posMax === state.src.length;

function growingCode(state: StateInline, silent: boolean): boolean {
  if (state.src[state.pos] !== '`' || !atGrowingEnd(state)) return false;
  const runs = /`+/g;
  runs.lastIndex = state.pos;
  const run = runs.exec(state.src)?.[0] ?? '';
  const start = runs.lastIndex;
  for (let next = runs.exec(state.src); next; next = runs.exec(state.src)) if (next[0] === run) return false;
  if (!silent) state.push('code_inline', 'code', 0).content = state.src.slice(start).trimStart();
  state.pos = state.posMax;
  return true;
}

function growingLink(state: StateInline, silent: boolean): boolean {
  const isImage = state.src[state.pos] === '!';
  const bracket = state.pos + (isImage ? 1 : 0);
  if (silent || state.src[bracket] !== '[' || !atGrowingEnd(state)) return false;
  const labelEnd = state.md.helpers.parseLinkLabel(state, bracket, !isImage);
  const target = labelEnd < 0 ? '' : state.src.slice(labelEnd + 1);
  if (!LINK_TARGET_BEGUN.test(target) || (!target && state.posMax - bracket > HELD_BRACKET_CHARS)) return false;
  if (target && !isImage) readLabel(state, bracket + 1, labelEnd);
  const picture = isImage && LONG_PICTURE_BEGUN.exec(target)?.[1];
  if (picture) {
    const image = state.push('image', 'img', 0);
    image.attrSet('src', picture);
    image.content = state.src.slice(bracket + 1, labelEnd);
    image.meta = { arriving: true };
  }
  state.pos = state.posMax;
  return true;
}

/** A link whose address comes at the end of the answer. */
function linkToCome(state: StateInline, silent: boolean): boolean {
  if (silent || state.env.awaitsDefinitions !== true || !/[![]/.test(state.src[state.pos] ?? '')) return false;
  const [link, label] = LINK_BY_LABEL.exec(state.src.slice(state.pos, state.posMax)) ?? [];
  if (!link || !label) return false;
  const end = state.pos + link.length;
  const start = state.src.indexOf('[', state.pos) + 1;
  readLabel(state, start, start + label.length);
  state.pos = end;
  return true;
}

function readLabel(state: StateInline, start: number, end: number): void {
  const { posMax } = state;
  state.pos = start;
  state.posMax = end;
  state.md.inline.tokenize(state);
  state.posMax = posMax;
}

function closeEmphasis(state: StateInline): void {
  if (state.env.growing !== true) return;
  let closedTo = -1;
  const open = state.delimiters.filter((delimiter, index) => {
    closedTo = Math.max(closedTo, delimiter.end);
    return delimiter.open && !delimiter.close && delimiter.end < 0 && index > closedTo;
  });
  for (const opener of open.reverse()) {
    state.push('text', '', 0);
    opener.end = state.delimiters.length;
    const { marker, length } = opener;
    state.delimiters.push({
      marker,
      length: length ?? 0,
      token: state.tokens.length - 1,
      end: -1,
      open: false,
      close: true,
    });
  }
}
