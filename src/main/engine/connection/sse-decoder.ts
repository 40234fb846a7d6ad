/** Longer than any event should be; taken apart, one costs a multiple of this in memory. */
const MAX_FRAME_CHARS = 64 * 1024 * 1024;

/**
 * Takes a stream of server-sent events in pieces of any size and gives the data of each finished frame; null for one that
 * was too long to be kept.
 */
export class SseDecoder {
  readonly #maxFrameChars: number;
  /** The frame being received. Kept in pieces, so that a large one is not searched again with each of them. */
  #frame: string[] = [];
  #frameChars = 0;
  /** A line's end at the end of the last piece: the next may make it a blank line. */
  #lineEnd = '';

  constructor(maxFrameChars = MAX_FRAME_CHARS) {
    this.#maxFrameChars = maxFrameChars;
  }

  push(piece: string): (string | null)[] {
    const text = (this.#lineEnd + piece).replaceAll('\r\n', '\n');
    const payloads: (string | null)[] = [];
    let start = 0;
    for (let end = text.indexOf('\n\n'); end !== -1; end = text.indexOf('\n\n', start)) {
      const last = text.slice(start, end);
      if (this.#frameChars > this.#maxFrameChars) payloads.push(null);
      else payloads.push(...frameData(this.#frame.length === 0 ? last : this.#frame.join('') + last));
      this.#frame = [];
      this.#frameChars = 0;
      start = end + 2;
    }
    let rest = text.length;
    if (rest > start && text[rest - 1] === '\r') rest--;
    if (rest > start && text[rest - 1] === '\n') rest--;
    if (rest > start) this.#keep(text.slice(start, rest));
    this.#lineEnd = text.slice(rest);
    return payloads;
  }

  #keep(part: string): void {
    this.#frameChars += part.length;
    if (this.#frameChars > this.#maxFrameChars) this.#frame = [];
    else this.#frame.push(part);
  }
}

/** Empty for a frame without data. */
function frameData(frame: string): readonly string[] {
  if (!frame.includes('\n')) return lineData(frame);
  const data = frame.split('\n').flatMap(lineData);
  return data.length === 0 ? data : [data.join('\n')];
}

function lineData(line: string): readonly string[] {
  return line.startsWith('data:') ? [line.slice(line[5] === ' ' ? 6 : 5)] : [];
}
