import type { RelayedEvent } from '../../../shared/engine-event.ts';
import { type EngineRecord, recordOf, textOf } from '../../engine/engine-record.ts';

/** More than streams in while a history is read. */
const SEAM_LENGTH = 4096;

interface Seam {
  /** The end of the text that was read. */
  readonly read: string;
  /** Of the whole text that was read. */
  readonly length: number;
  /** What has streamed in since, as long as all of it may stand in the read text already. */
  arrived: string;
}

/**
 * Joins texts that were read from the history with what streams on. The engine doesn't tell where a piece belongs, and
 * the history has some of those that are still on their way here: added once more, they would stand there twice.
 */
export class TextSeams {
  readonly #seams = new Map<string, Seam>();

  /** These events were made of a history that was read just now. */
  begin(recorded: readonly RelayedEvent[]): void {
    this.#seams.clear();
    for (const { properties } of recorded) {
      const part = recordOf(properties.part);
      const text = textOf(part?.text);
      if (text) this.#seams.set(String(part?.id), { read: text.slice(-SEAM_LENGTH), length: text.length, arrived: '' });
    }
  }

  /** The event with only that part of its text that is new. */
  fit(event: RelayedEvent): RelayedEvent {
    const { type, properties } = event;
    if (type === 'message.part.updated') this.#meet(recordOf(properties.part));
    const partID = String(properties.partID);
    const seam = type === 'message.part.delta' ? this.#seams.get(partID) : undefined;
    if (!seam) return event;
    seam.arrived += textOf(properties.delta) ?? '';
    const known = seam.read.includes(seam.arrived);
    if (!known) this.#seams.delete(partID);
    const delta = known ? '' : seam.arrived.slice(overlapOf(seam));
    return { ...event, properties: { ...properties, delta } };
  }

  /** A whole text that is no shorter than the one that was read has all of it: what follows is new. */
  #meet(part: EngineRecord | null): void {
    const id = String(part?.id);
    const seam = this.#seams.get(id);
    if (seam && (textOf(part?.text)?.length ?? 0) >= seam.length) this.#seams.delete(id);
  }
}

/** How much of what arrived the read text ends with. */
function overlapOf({ read, arrived }: Seam): number {
  let length = Math.min(read.length, arrived.length);
  while (!read.endsWith(arrived.slice(0, length))) length -= 1;
  return length;
}
