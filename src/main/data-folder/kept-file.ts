import { messageOf } from '../../shared/message-of.ts';
import { writeFileAtomic } from './private-files.ts';

interface KeptFileOptions {
  readonly file: string;
  /** All that is to be kept, as it is at the moment of writing. */
  contents(): unknown;
  /** `change` is the last one that isn't on the disk. */
  onUnwritten(reason: string, change: string): void;
  /** False where a power cut may cost the last changes, and waiting for the disk would cost more. */
  readonly flush?: boolean;
}

/**
 * The only writer of one small JSON file. What can't be written, as on a full disk, goes with the next change, or when the
 * program ends. Nothing fails.
 */
export class KeptFile {
  readonly #options: KeptFileOptions;
  #unwritten: string | null = null;

  constructor(options: KeptFileOptions) {
    this.#options = options;
  }

  /** Whether the next start will find everything. */
  get isWritten(): boolean {
    return this.#unwritten === null;
  }

  /** Something has changed, and is to be written with `save`. */
  note(change = ''): void {
    this.#unwritten = change;
  }

  /** Writes what isn't on the disk yet. */
  save(): void {
    const change = this.#unwritten;
    if (change === null) return;
    const { file, contents, onUnwritten, flush = true } = this.#options;
    try {
      writeFileAtomic(file, JSON.stringify(contents()), { flush });
      this.#unwritten = null;
    } catch (error) {
      onUnwritten(messageOf(error), change);
    }
  }
}
