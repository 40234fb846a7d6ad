import { breathe } from './breathe.ts';
import { jsonPieces } from './json-pieces.ts';

/** The JSON text of a record that may be too long to be written, or read, at once. */
export async function jsonBlob(record: object): Promise<Blob> {
  const parts: Blob[] = [];
  for await (const piece of jsonPieces(record)) parts.push(new Blob([piece]));
  return new PacedBlob(parts);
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
