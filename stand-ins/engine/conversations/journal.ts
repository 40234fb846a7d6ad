import { appendFileSync, readFileSync } from 'node:fs';
import { jsonObjectIn } from '../../../src/shared/json-object-in.ts';
import type { Entry, Message, Part, PartOf } from './conversation.ts';

/** One change. A later line about the same message or part replaces the earlier one. */
type Line =
  /**
   * A message that waits stands last, however much is written before its turn comes. One that takes the place of others
   * comes whole or not at all, and they go with its line.
   */
  | {
      readonly message: Message;
      readonly parts?: readonly Part[];
      readonly waits?: true;
      /** The first of the others; the rest follow it. */
      readonly insteadOf?: string;
    }
  | { readonly part: Part }
  | { readonly delta: string; readonly partID: string }
  | { readonly removed: string };

/** The messages of one conversation: every change is a line at the file's end, so a kill costs at most the last one. */
export class Journal {
  readonly #file: string;
  readonly #messages = new Map<string, Message>();
  readonly #waiting = new Map<string, Message>();
  readonly #parts = new Map<string, Part>();
  /** The last line is there in part only. */
  #isTorn = false;

  constructor(file: string) {
    this.#file = file;
    const text = readText(file);
    for (const line of text.split('\n')) this.#apply(jsonObjectIn(line) as Line | null);
    if (text !== '' && !text.endsWith('\n')) appendFileSync(file, '\n');
    // Whoever would have answered them is gone.
    for (const message of this.#waiting.values()) this.add({ message });
  }

  add(line: Line): void {
    const text = `${this.#isTorn ? '\n' : ''}${JSON.stringify(line)}\n`;
    // A full disk may have taken the beginning of it.
    this.#isTorn = true;
    appendFileSync(this.#file, text, { mode: 0o600 });
    this.#isTorn = false;
    this.#apply(line);
  }

  entries({ waiting = true } = {}): readonly Entry[] {
    const messages = [...this.#messages.values(), ...(waiting ? this.#waiting.values() : [])];
    const parts = new Map<string, Part[]>(messages.map(({ id }) => [id, []]));
    for (const part of this.#parts.values()) parts.get(part.messageID)?.push(part);
    return messages.map((info) => ({ info, parts: parts.get(info.id)! }));
  }

  #apply(line: Line | null): void {
    if (!line) return;
    if ('message' in line) {
      const { message, parts = [], waits, insteadOf } = line;
      if (insteadOf) for (const id of this.#idsFrom(insteadOf)) this.#remove(id);
      for (const part of parts) this.#parts.set(part.id, part);
      if (!waits) this.#waiting.delete(message.id);
      (waits ? this.#waiting : this.#messages).set(message.id, message);
    } else if ('part' in line) {
      this.#parts.set(line.part.id, line.part);
    } else if ('removed' in line) {
      this.#remove(line.removed);
    } else {
      const part = this.#parts.get(line.partID) as PartOf<'text' | 'reasoning'> | undefined;
      if (part) this.#parts.set(part.id, { ...part, text: part.text + line.delta });
    }
  }

  #idsFrom(id: string): readonly string[] {
    const ids = [...this.#messages.keys()];
    const first = ids.indexOf(id);
    return first === -1 ? [] : ids.slice(first);
  }

  #remove(removed: string): void {
    for (const kept of [this.#messages, this.#waiting, this.#parts]) kept.delete(removed);
    for (const { id, messageID } of this.#parts.values()) if (messageID === removed) this.#parts.delete(id);
  }
}

function readText(file: string): string {
  try {
    return readFileSync(file, 'utf8');
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return '';
    throw error;
  }
}
