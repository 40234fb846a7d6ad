/** Names a value that a slice gives, as `slice`, `slice.column` or `slice.column[row]`. */
export interface SliceRef {
  /**
   * A name is not checked here against any spec or result; a reference is only well formed.
   */
  readonly slice: string;
  /**
   * Left out when the reference gives none, as in «sales[0]».
   */
  readonly column?: string;
  /** Counted from the end when negative. */
  readonly row?: number;
  /**
   * The reference as written, trimmed; error messages quote it.
   */
  readonly text: string;
}

/**
 * ASCII only, and no digit in front, so a word can't be confused with a number.
 */
const NAME = '[A-Za-z_][A-Za-z0-9_]*';
/** Fits the beginning of a text. */
export const SLICE_REF = `(${NAME})(?:\\.(${NAME}))?(?:\\[(-?\\d+)\\])?`;
/**
 * Anchored at both ends, unlike SLICE_REF, which can also match just the start of a longer text.
 */
const WHOLE_REF = new RegExp(`^${SLICE_REF}$`);

export const NAME_HINT = '; names in references must be latin, so give a non-latin group column an alias with "as"';

export function parseSliceRef(written: string): SliceRef | null {
  const text = written.trim();
  // A text that doesn't match gives an empty list, so slice is undefined and the result null.
  const [, slice, column, row] = WHOLE_REF.exec(text) ?? [];
  if (slice === undefined) return null;
  // Parts that weren't written are left out and not set to undefined. «s.total[-1]» gives slice s,
  // column total and row -1.
  return { slice, ...(column !== undefined && { column }), ...(row !== undefined && { row: Number(row) }), text };
}

export type TextPart = { readonly text: string } | { readonly ref: SliceRef };

/** Stands for a value that there isn't. */
export const MISSING = '—';

const UNPAIRED =
  'unpaired "{{" or "}}" — braces inside braces or a lone pair — would be shown raw; write each number as one {{slice.measure[row]}} and no other double braces';

/** Splits a text at the values that it names. */
export function textParts(text: string): { readonly parts: readonly TextPart[]; readonly errors: readonly string[] } {
  const parts: TextPart[] = [];
  const errors: string[] = [];
  // Where the last placeholder ended; everything before it is already in parts.
  let end = 0;
  const addUpTo = (place: number) => {
    // Nothing is added between two adjoining placeholders, so there are no empty parts.
    if (place > end) parts.push({ text: text.slice(end, place) });
  };
  // No braces are allowed inside, so of «{{a {{b}} c}}» only the inner «{{b}}» is matched and the
  // outer pairs stay in the text.
  for (const { 0: placeholder, 1: inner = '', index } of text.matchAll(/\{\{([^{}]*)\}\}/g)) {
    addUpTo(index);
    end = index + placeholder.length;
    const ref = parseSliceRef(inner);
    parts.push(ref ? { ref } : { text: MISSING });
    if (!ref) errors.push(placeholderError(inner));
  }
  addUpTo(text.length);
  // Looks for pairs left in the text parts, once everything is split. The error is added once,
  // however many there are.
  if (parts.some((part) => 'text' in part && /\{\{|\}\}/.test(part.text))) errors.push(UNPAIRED);
  return { parts, errors };
}

function placeholderError(inner: string): string {
  const shown = `{{${inner}}}`;
  // Only texts that failed to parse come here, so the minus of a valid «s.x[-1]» is never taken
  // for arithmetic.
  if (/[-+*/()]/.test(inner)) {
    return `${shown}: arithmetic inside {{…}} is not computed, the reader would see it raw; compute the number in a slice (a measure with "share": true gives a percent of the total) and reference it as {{slice.measure[row]}}`;
  }
  return `${shown} is not a slice reference; use {{slice}}, {{slice.column}} or {{slice.column[row]}}${NAME_HINT}`;
}
