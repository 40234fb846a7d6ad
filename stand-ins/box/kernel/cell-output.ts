import { cutText } from '../../../src/shared/cut-text.ts';

const BEGINNING_CHARS = 12_000;
const END_CHARS = 4000;
const HALF_A_CHARACTER = /^[\uDC00-\uDFFF]/;

export interface CellOutput {
  add(text: string): void;
  /** Whether the mark behind it has come. */
  isWhole(): boolean;
  text(): string;
}

/** What a cell prints, up to a mark. Of more than a model should read, the beginning and the end are kept. */
export function createCellOutput(mark: string): CellOutput {
  let beginning = '';
  let rest = '';
  let leftOut = 0;
  let whole = false;
  return {
    add(text) {
      if (whole) return;
      rest += text;
      const end = rest.indexOf(mark);
      whole = end >= 0;
      if (whole) rest = rest.slice(0, end);
      if (rest.length <= (beginning === '' ? BEGINNING_CHARS : 0) + END_CHARS) return;
      if (beginning === '') {
        beginning = cutText(rest, BEGINNING_CHARS);
        rest = rest.slice(beginning.length);
      }
      const kept = rest.slice(-END_CHARS).replace(HALF_A_CHARACTER, '');
      leftOut += rest.length - kept.length;
      rest = kept;
    },
    isWhole: () => whole,
    text() {
      const text = leftOut > 0 ? `${beginning}\n… ${leftOut} characters left out …\n${rest}` : beginning + rest;
      // The database would end a text there.
      return text.replaceAll('\0', '\\x00').trimEnd();
    },
  };
}
