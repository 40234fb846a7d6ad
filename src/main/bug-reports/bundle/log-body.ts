/**
 * Holds log lines as encoded portions, oldest first, with their line counts. Cutting shifts whole
 * portions off the front and slices the one the cut falls in, so the rest isn't encoded again.
 */
const LINE_FEED = 0x0a;

/** The lines of one log as they go into the archive: encoded once, and quickly cut at the old end. */
export class LogBody {
  #portions: Portion[] = [];

  get lines(): number {
    return this.#portions.reduce((total, { lines }) => total + lines, 0);
  }

  get pieces(): readonly Buffer[] {
    return this.#portions.map(({ bytes }) => bytes);
  }

  append(lines: readonly string[]): void {
    if (lines.length > 0) this.#portions.push({ lines: lines.length, bytes: Buffer.from(`${lines.join('\n')}\n`) });
  }

  dropOldest(count: number): void {
    let left = count;
    while (left > 0) {
      const oldest = this.#portions.shift();
      if (!oldest) return;
      if (oldest.lines > left) this.#portions.unshift(withoutFirst(oldest, left));
      // Dropping 4 from portions of 3 and 5 lines removes the first, puts the second back with 4
      // lines, and ends the loop with left at -4.
      left -= oldest.lines;
    }
  }
}

interface Portion {
  readonly lines: number;
  readonly bytes: Buffer;
}

function withoutFirst({ lines, bytes }: Portion, count: number): Portion {
  let start = 0;
  for (let dropped = 0; dropped < count; dropped++) start = bytes.indexOf(LINE_FEED, start) + 1;
  return { lines: lines - count, bytes: bytes.subarray(start) };
}
