import { randomUUID } from 'node:crypto';
import { breathe } from './breathe.ts';

/** Much longer texts cost the platform ten times as much a character: it has to find a place for each. */
const PIECE_CHARS = 1 << 15;

/** The JSON text of a record, its lists written entry by entry: pictures make it too long to be written at once. */
export async function jsonBlob(record: object): Promise<Blob> {
  /** Stands for a long text until that is written. */
  const mark = randomUUID();
  const pieces: Blob[] = [];
  let text = '';
  const write = async (more: string) => {
    text += more;
    if (text.length < PIECE_CHARS) return;
    pieces.push(new Blob([text]));
    text = '';
    await breathe();
  };

  const writeLongText = async (long: string) => {
    await write('"');
    for (let at = 0; at < long.length; at += PIECE_CHARS) {
      await write(JSON.stringify(long.slice(at, at + PIECE_CHARS)).slice(1, -1));
    }
    await write('"');
  };

  const writeValue = async (value: unknown) => {
    const longTexts: string[] = [];
    const marked = JSON.stringify(value, (_, member: unknown) => {
      if (typeof member !== 'string' || member.length <= PIECE_CHARS) return member;
      longTexts.push(member);
      return mark;
    });
    const [start = '', ...rest] = marked.split(`"${mark}"`);
    await write(start);
    for (const [index, between] of rest.entries()) {
      await writeLongText(longTexts[index]!);
      await write(between);
    }
  };

  for (const [index, [key, value]] of Object.entries(record).entries()) {
    await write(`${index === 0 ? '{' : ','}${JSON.stringify(key)}:`);
    if (!Array.isArray(value)) {
      await writeValue(value);
      continue;
    }
    await write('[');
    for (const [place, entry] of value.entries()) {
      if (place > 0) await write(',');
      await writeValue(entry);
    }
    await write(']');
  }
  return new PacedBlob([...pieces, new Blob([text, '}'])]);
}

/** Bytes that are read part by part, with the process free in between: the platform reads a long blob in one go. */
class PacedBlob extends Blob {
  readonly #parts: readonly Blob[];

  constructor(parts: Blob[]) {
    super(parts);
    this.#parts = parts;
  }

  override stream(): ReadableStream<Uint8Array<ArrayBuffer>> {
    const parts = this.#parts.values();
    return new ReadableStream({
      async pull(reader) {
        const { done, value } = parts.next();
        if (done) {
          reader.close();
          return;
        }
        const bytes = new Uint8Array(await value.arrayBuffer());
        await breathe();
        reader.enqueue(bytes);
      },
    });
  }
}
