/** Takes a stream of server-sent events in pieces of any size and gives the data of each finished frame. */
export class SseDecoder {
  /** The frame being received. Kept in pieces, so that a large one is not searched again with each of them. */
  #frame: string[] = [];
  /** A line's end at the end of the last piece: the next may make it a blank line. */
  #lineEnd = '';

  push(piece: string): string[] {
    const text = (this.#lineEnd + piece).replaceAll('\r\n', '\n');
    const payloads: string[] = [];
    let start = 0;
    for (let end = text.indexOf('\n\n'); end !== -1; end = text.indexOf('\n\n', start)) {
      this.#frame.push(text.slice(start, end));
      const payload = frameData(this.#frame.join(''));
      if (payload !== null) payloads.push(payload);
      this.#frame = [];
      start = end + 2;
    }
    let rest = text.length;
    if (rest > start && text[rest - 1] === '\r') rest--;
    if (rest > start && text[rest - 1] === '\n') rest--;
    this.#frame.push(text.slice(start, rest));
    this.#lineEnd = text.slice(rest);
    return payloads;
  }
}

function frameData(frame: string): string | null {
  const lines = frame.split('\n').filter((line) => line.startsWith('data:'));
  if (lines.length === 0) return null;
  return lines.map((line) => line.slice(line[5] === ' ' ? 6 : 5)).join('\n');
}
