import { breathe } from './breathe.ts';

/** Bytes that are read part by part, with the process free in between: the platform reads a long blob in one go. */
export class PacedBlob extends Blob {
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
