import { appendFileSync, readFileSync } from 'node:fs';
import { jsonObjectIn } from '../../../src/shared/json-object-in.ts';
import type { Entry, Message, Part, PartOf } from './conversation.ts';

/** One change. A later line about the same message or part replaces the earlier one. */
type Line =
  /** A message that waits stands last, however much is written before its turn comes. */
  | { readonly message: Message; readonly waits?: true }
  | { readonly part: Part }
  | { readonly delta: string; readonly partID: string }
  | { readonly removed: string };

/** The messages of one conversation: every change is a line at the file's end, so a kill costs at most the last one. */
export class Journal {
  readonly #file: string;
  readonly #messages = new Map<string, Message>();
  readonly #waiting = new Map<string, Message>();
  readonly #parts = new Map<string, Part>();

  constructor(file: string) {
    this.#file = file;
    const text = readText(file);
    for (const line of text.split('\n')) this.#apply(jsonObjectIn(line) as Line | null);
    if (text !== '' && !text.endsWith('\n')) appendFileSync(file, '\n');
    // Whoever would have answered them is gone.
    for (const message of this.#waiting.values()) this.add({ message });
  }

  add(line: Line): void {
    appendFileSync(this.#file, `${JSON.stringify(line)}\n`, { mode: 0o600 });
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
      const { message, waits } = line;
      if (!waits) this.#waiting.delete(message.id);
      (waits ? this.#waiting : this.#messages).set(message.id, message);
    } else if ('part' in line) {
      this.#parts.set(line.part.id, line.part);
    } else if ('removed' in line) {
      for (const kept of [this.#messages, this.#waiting, this.#parts]) kept.delete(line.removed);
      for (const { id, messageID } of this.#parts.values()) if (messageID === line.removed) this.#parts.delete(id);
    } else {
      const part = this.#parts.get(line.partID) as PartOf<'text' | 'reasoning'> | undefined;
      if (part) this.#parts.set(part.id, { ...part, text: part.text + line.delta });
    }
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
