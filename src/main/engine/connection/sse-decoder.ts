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
      const last = text.slice(start, end);
      const payload = frameData(this.#frame.length === 0 ? last : this.#frame.join('') + last);
      if (payload !== null) payloads.push(payload);
      this.#frame = [];
      start = end + 2;
    }
    let rest = text.length;
    if (rest > start && text[rest - 1] === '\r') rest--;
    if (rest > start && text[rest - 1] === '\n') rest--;
    if (rest > start) this.#frame.push(text.slice(start, rest));
    this.#lineEnd = text.slice(rest);
    return payloads;
  }
}

function frameData(frame: string): string | null {
  if (!frame.includes('\n')) return lineData(frame);
  const data = frame.split('\n').flatMap((line) => lineData(line) ?? []);
  return data.length === 0 ? null : data.join('\n');
}

function lineData(line: string): string | null {
  if (!line.startsWith('data:')) return null;
  return line.slice(line[5] === ' ' ? 6 : 5);
}
