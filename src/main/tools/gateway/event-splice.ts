import { Transform, type TransformCallback } from 'node:stream';
import { StringDecoder } from 'node:string_decoder';

const EMPTY_LINES = ['\r\n\r\n', '\n\n', '\r\r'];
const BORDER_LENGTH = 3;

/** Passes a stream of server-sent events on, whole events only, so that one more can be put between them. */
export class EventSplice extends Transform {
  readonly #decoder = new StringDecoder('utf8');
  /** The beginning of an event, in pieces as they came: an event may be large, and is looked through once. */
  #held: string[] = [];
  /** Its last characters: an empty line may lie across the border of two pieces. */
  #border = '';
  #over = false;

  /** False when the stream is over, and nothing was written. */
  insert(message: unknown): boolean {
    if (this.#over || this.destroyed) return false;
    this.push(`event: message\ndata: ${JSON.stringify(message)}\n\n`);
    return true;
  }

  override _transform(chunk: Buffer, _encoding: BufferEncoding, done: TransformCallback): void {
    const piece = this.#decoder.write(chunk);
    const end = endOfLastEvent(this.#border + piece) - this.#border.length;
    if (end > 0) {
      this.push(this.#held.join('') + piece.slice(0, end));
      this.#held = [piece.slice(end)];
      this.#border = piece.slice(end).slice(-BORDER_LENGTH);
    } else {
      this.#held.push(piece);
      this.#border = (this.#border + piece).slice(-BORDER_LENGTH);
    }
    done();
  }

  override _flush(done: TransformCallback): void {
    this.#over = true;
    done(null, this.#held.join('') + this.#decoder.end());
  }
}

function endOfLastEvent(text: string): number {
  const ends = EMPTY_LINES.map((line) => {
    const place = text.lastIndexOf(line);
    return place === -1 ? 0 : place + line.length;
  });
  return Math.max(...ends);
}
