import { messageOf } from '../../shared/message-of.ts';
import { type UnsentNote, type UnsentText, unsentTextsSchema } from '../../shared/unsent-text.ts';
import { writeFileAtomic } from '../data-folder/private-files.ts';
import { readStoredJson } from '../data-folder/stored-json.ts';
import type { Logger } from '../log/logger.ts';

/** So much typing may be lost with a crash. */
const WRITE_DELAY_MS = 300;
/** A disk that is full may have room again. */
const RETRY_DELAY_MS = 10_000;

/** What the person has written and not sent, as the page tells it with every key. It outlives the program. */
export class UnsentTextsStore {
  readonly #file: string;
  readonly #logger: Logger;
  readonly #texts: Map<string, UnsentText>;
  #unwritten = false;
  #timer: NodeJS.Timeout | undefined;

  constructor(file: string, logger: Logger) {
    this.#file = file;
    this.#logger = logger;
    const stored = readStoredJson(file, unsentTextsSchema, () => {
      logger.warn('unsent texts are unreadable; starting empty');
    });
    this.#texts = new Map(Object.entries(stored ?? {}));
  }

  list(): Readonly<Record<string, UnsentText>> {
    return Object.fromEntries(this.#texts);
  }

  note({ place, unsent }: UnsentNote): void {
    const wasSending = this.#texts.get(place)?.outgoing.length ?? 0;
    if (isEmpty(unsent)) this.#texts.delete(place);
    else this.#texts.set(place, unsent);
    this.#changed();
    // Whoever has pressed Enter takes the text for safe.
    if (unsent.outgoing.length > wasSending) this.saveNow();
  }

  forget(place: string): void {
    if (this.#texts.delete(place)) this.#changed();
  }

  /** Never fails. */
  saveNow(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
    if (!this.#unwritten) return;
    try {
      // It is written several times a second while somebody types.
      writeFileAtomic(this.#file, JSON.stringify(this.list()), { flush: false });
      this.#unwritten = false;
    } catch (error) {
      this.#logger.warn(`unsent texts not persisted: ${messageOf(error)}`);
    }
  }

  #changed(): void {
    this.#unwritten = true;
    this.#writeIn(WRITE_DELAY_MS);
  }

  #writeIn(delayMs: number): void {
    this.#timer ??= setTimeout(() => {
      this.saveNow();
      if (this.#unwritten) this.#writeIn(RETRY_DELAY_MS);
    }, delayMs).unref();
  }
}

function isEmpty({ text, edits, outgoing }: UnsentText): boolean {
  return text === '' && outgoing.length === 0 && Object.keys(edits).length === 0;
}
