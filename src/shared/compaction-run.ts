const MAX_COMPACTIONS_IN_A_ROW = 2;
const MAX_COMPACTIONS_PER_TURN = 10;

/** In the metadata of the text that stands where a turn was stopped by this limit. */
export const COMPACTION_LIMIT_MARK = 'orvanta_compaction_limit';

/** Counts how often one turn had its conversation summed up, to tell when that leads nowhere. */
export class CompactionRun {
  readonly #inTurn = new Set<string>();
  #inARow = 0;
  #over = false;

  /** True for each one that takes the turn past the limit. The engine may tell of the same one several times. */
  noteCompaction(id: string): boolean {
    if (this.#inTurn.has(id)) return false;
    this.#inTurn.add(id);
    this.#inARow += 1;
    this.#over ||= this.#inARow > MAX_COMPACTIONS_IN_A_ROW || this.#inTurn.size >= MAX_COMPACTIONS_PER_TURN;
    return this.#over;
  }

  /** A tool has done something since. */
  noteWork(): void {
    this.#inARow = 0;
  }

  over(): boolean {
    return this.#over;
  }
}
