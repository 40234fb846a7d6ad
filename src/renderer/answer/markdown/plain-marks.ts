import type { MarkdownIt, StateInline } from 'markdown-it';

/** What stands around marks that emphasise nothing, which are `_` here: a gap to fill in, hidden digits. */
const GAP = /(?:^|[\s«„([{№])_(?:[,;:)»”\]}]|[-./][*_])|"_"|([-./])_\1[\d*_]/;
/** The same of a product or a power: numbers and single letters. */
const OPERANDS = /(?:\d|(?<!\p{L})\p{L})_(?:\d|\p{L}(?!\p{L}))|\)_\(/u;

/** Leaves the marks of `«___» ______ 20__ г.`, `***-**-45` and `2*3*4` in the text. */
export function keepPlainMarks(phrases: MarkdownIt): void {
  phrases.inline.ruler.before('emphasis', 'plain_marks', plainMarks);
}

function plainMarks(state: StateInline, silent: boolean): boolean {
  const { src, pos } = state;
  const mark = src[pos];
  if (mark !== '*' && mark !== '_') return false;
  let end = pos + 1;
  while (src[end] === mark) end += 1;
  const length = end - pos;
  const around = `${src.slice(Math.max(0, pos - 2), pos)}_${src.slice(end, end + 2)}`;
  const isPlain =
    (mark === '_' && length > 3) ||
    (length > 1 && GAP.test(around)) ||
    (mark === '*' && length < 3 && OPERANDS.test(around));
  if (!isPlain) return false;
  if (!silent) state.pending += src.slice(pos, end);
  state.pos = end;
  return true;
}
