import { changeBetween, EMPTY_TEXT, type TextChange, withChange } from '../../shared/text-change.ts';
import { type UnsentNote, type UnsentText, unsentTextSchema, unsentTextsSchema } from '../../shared/unsent-text.ts';
import { KeptFile } from '../data-folder/kept-file.ts';
import { readStoredJson } from '../data-folder/stored-json.ts';
import type { Logger } from '../log/logger.ts';

/** So much typing may be lost with a crash. */
const WRITE_DELAY_MS = 300;
/** A disk that is full may have room again. */
const RETRY_DELAY_MS = 10_000;

/** What the person has written and not sent, as the page tells it with every key. It outlives the program. */
export class UnsentTextsStore {
  readonly #kept: KeptFile;
  readonly #texts: Map<string, UnsentText>;
  /** The last long note, as its JSON. The next one tells what changes in it. */
  #longNote = EMPTY_TEXT;
  #timer: NodeJS.Timeout | undefined;
  /** Hears of the first write that fails: a text that is on no disk ends with the program. */
  readonly #onStuck: () => void;
  #isStuck = false;

  constructor(file: string, logger: Logger, onStuck = () => {}) {
    this.#onStuck = onStuck;
    const stored = readStoredJson(file, unsentTextsSchema, () => {
      logger.warn('unsent texts are unreadable; starting empty');
    });
    this.#texts = new Map(Object.entries(stored ?? {}));
    this.#kept = new KeptFile({
      file,
      contents: () => this.list(),
      onUnwritten: (reason) => logger.warn(`unsent texts not persisted: ${reason}`),
      // It is written several times a second while somebody types.
      flush: false,
    });
  }

  list(): Readonly<Record<string, UnsentText>> {
    return Object.fromEntries(this.#texts);
  }

  /** False when the note changes another text than the last that was told. */
  note(note: UnsentNote): boolean {
    const unsent = 'change' in note ? this.#changedBy(note.change) : note.unsent;
    if (unsent === null) return false;
    const { place } = note;
    const before = this.#texts.get(place);
    if (isEmpty(unsent)) this.#texts.delete(place);
    else this.#texts.set(place, unsent);
    this.#changed();
    // Whoever has pressed Enter takes the text for safe, and what was thrown away at one stroke must not come back.
    if (unsent.outgoing.length > (before?.outgoing.length ?? 0) || (before && hasLost(before, unsent))) this.#write();
    return true;
  }

  forget(place: string): void {
    if (this.#texts.delete(place)) this.#changed();
  }

  /** Writes what isn't on the disk yet. Never fails. */
  flush(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
    this.#kept.save();
  }

  #changedBy(change: TextChange): UnsentText | null {
    const longNote = withChange(this.#longNote, change);
    if (longNote === null) return null;
    this.#longNote = longNote;
    return unsentTextSchema.parse(JSON.parse(longNote.text));
  }

  #changed(): void {
    this.#kept.note();
    this.#writeIn(WRITE_DELAY_MS);
  }

  #writeIn(delayMs: number): void {
    this.#timer ??= setTimeout(() => this.#write(), delayMs).unref();
  }

  #write(): void {
    this.flush();
    const wasStuck = this.#isStuck;
    this.#isStuck = !this.#kept.isWritten;
    if (!this.#isStuck) return;
    this.#writeIn(RETRY_DELAY_MS);
    if (!wasStuck) this.#onStuck();
  }
}

/** More than a letter that was taken back. */
function hasLost(before: UnsentText, after: UnsentText): boolean {
  const { start, end } = changeBetween({ ...EMPTY_TEXT, text: before.text }, { ...EMPTY_TEXT, text: after.text });
  if (end - start > 1 || (after.text === '' && before.text !== '')) return true;
  if ((after.files?.length ?? 0) < (before.files?.length ?? 0)) return true;
  return Object.keys(after.edits).length < Object.keys(before.edits).length;
}

function isEmpty({ text, files = [], edits, outgoing }: UnsentText): boolean {
  return text === '' && files.length === 0 && outgoing.length === 0 && Object.keys(edits).length === 0;
}
