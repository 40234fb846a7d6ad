/** Tells a long text to somebody who has an earlier one. */
export interface TextChange {
  /** Names the text that is changed; null stands for the empty one, which everybody has. */
  readonly before: string | null;
  /** Names the text that comes of it. */
  readonly name: string;
  readonly start: number;
  readonly end: number;
  /** Stands there now in place of what stood between the two. */
  readonly text: string;
}

export interface NamedText {
  readonly name: string | null;
  readonly text: string;
}

export const EMPTY_TEXT: NamedText = { name: null, text: '' };

export function changeBetween({ name: before, text: old }: NamedText, { name, text }: NamedText): TextChange {
  const shorter = Math.min(old.length, text.length);
  const start = lengthOfSame(shorter, (from, to) => old.slice(from, to) === text.slice(from, to));
  const same = lengthOfSame(
    shorter - start,
    (from, to) => old.slice(old.length - to, old.length - from) === text.slice(text.length - to, text.length - from),
  );
  return { before, name: name ?? '', start, end: old.length - same, text: text.slice(start, text.length - same) };
}

const LONGEST_STEP_CHARS = 4096;

/** How far two texts go on alike. Long pieces are compared at once: one letter after another takes much longer. */
function lengthOfSame(length: number, isSame: (from: number, to: number) => boolean): number {
  let known = 0;
  for (let step = LONGEST_STEP_CHARS; step >= 1; step /= 2) {
    while (known + step <= length && isSame(known, known + step)) known += step;
  }
  return known;
}

/** Null when another text was changed. */
export function withChange(old: NamedText, { before, name, start, end, text }: TextChange): NamedText | null {
  if (before === null) return { name, text };
  return before === old.name ? { name, text: old.text.slice(0, start) + text + old.text.slice(end) } : null;
}
