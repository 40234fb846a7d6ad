/**
 * Gathers pieces of output, which may break anywhere, into lines: push keeps the unfinished rest
 * for the next piece, and end must be called to hand over a last line without a line break.
 */
const MAX_TEED_LINE_CHARS = 64 * 1024;

/** Passes a program's output on line by line. */
export class LineTee {
  readonly #onLine: (line: string) => void;
  #pending = '';

  constructor(onLine: (line: string) => void) {
    this.#onLine = onLine;
  }

  push(piece: string): void {
    const lines = (this.#pending + piece).split('\n');
    // After "a\nb" the rest is "b"; after "a\n" it is empty.
    this.#pending = lines.pop() ?? '';
    for (const line of lines) this.#pass(line);
    if (this.#pending.length > MAX_TEED_LINE_CHARS) {
      this.#pass(`${this.#pending.slice(0, MAX_TEED_LINE_CHARS)}… [line truncated]`);
      this.#pending = '';
    }
  }

  end(): void {
    this.#pass(this.#pending);
    this.#pending = '';
  }

  #pass(line: string): void {
    if (line.trim() !== '') this.#onLine(line.endsWith('\r') ? line.slice(0, -1) : line);
  }
}
