/*
 * Keeps conversations in memory and mirrors them on disk, with one folder for each. Sessions are
 * loaded at the start, a journal when its conversation is first asked for or added to; after that,
 * answers come from memory. A session has to be saved before its messages and parts, because lines
 * for an unknown session are dropped and saveSession is what creates the folder.
 */
import { appendFileSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Entry, Message, Part, Session } from './conversation.ts';

const SESSION_FILE = 'session.json';
const JOURNAL_FILE = 'messages.jsonl';

/** One line of a conversation's journal; a later line of the same id replaces the earlier one. */
type JournalLine =
  { readonly message: Message } | { readonly part: Part } | { readonly delta: string; readonly partID: string };

export interface ConversationStore {
  sessions(): readonly Session[];
  session(id: string): Session | undefined;
  saveSession(session: Session): void;
  remove(id: string): void;
  entries(sessionID: string): readonly Entry[];
  saveMessage(message: Message): void;
  savePart(part: Part): void;
  appendText(part: Part, delta: string): void;
}

/** Every change is a line at a file's end, so a kill at any moment costs at most the line being written. */
export function createConversationStore(folder: string): ConversationStore {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const sessions = new Map<string, Session>();
  // A folder without a readable session file is passed over, and the others still load.
  for (const id of readdirSync(folder)) {
    const session = readSession(join(folder, id, SESSION_FILE));
    if (session) sessions.set(id, session);
  }
  const journals = new Map<string, Journal>();
  const journal = (sessionID: string) => {
    let found = journals.get(sessionID);
    if (!found) {
      found = new Journal(join(folder, sessionID, JOURNAL_FILE));
      journals.set(sessionID, found);
    }
    return found;
  };
  /** An answer may still be written when its conversation is removed. */
  const add = (sessionID: string, line: JournalLine) => {
    if (sessions.has(sessionID)) journal(sessionID).add(line);
  };

  return {
    sessions: () => [...sessions.values()],
    session: (id) => sessions.get(id),
    saveSession(session) {
      const file = join(folder, session.id, SESSION_FILE);
      mkdirSync(join(folder, session.id), { recursive: true, mode: 0o700 });
      // Written beside the old file and then renamed over it, so that a kill halfway through the
      // writing leaves the old session readable.
      writeFileSync(`${file}.tmp`, JSON.stringify(session), { mode: 0o600 });
      renameSync(`${file}.tmp`, file);
      sessions.set(session.id, session);
    },
    remove(id) {
      // Once the id is gone from here, `add` ignores late lines, which would otherwise go to a
      // folder that no longer exists.
      sessions.delete(id);
      journals.delete(id);
      rmSync(join(folder, id), { recursive: true, force: true });
    },
    entries: (sessionID) => journal(sessionID).entries(),
    saveMessage: (message) => add(message.sessionID, { message }),
    savePart: (part) => add(part.sessionID, { part }),
    appendText: (part, delta) => add(part.sessionID, { delta, partID: part.id }),
  };
}

class Journal {
  readonly #file: string;
  readonly #messages = new Map<string, Message>();
  readonly #parts = new Map<string, Part>();

  constructor(file: string) {
    this.#file = file;
    const text = readText(file);
    for (const line of text.split('\n')) {
      const parsed = parseLine(line);
      if (parsed) this.#apply(parsed);
    }
    // Ends a line that was cut off. Without this the next line would be glued to the fragment, and
    // both would be unreadable at the next start.
    if (text !== '' && !text.endsWith('\n')) appendFileSync(file, '\n');
  }

  add(line: JournalLine): void {
    // The file comes first: if the write throws, memory doesn't hold a change that the disk lacks.
    appendFileSync(this.#file, `${JSON.stringify(line)}\n`, { mode: 0o600 });
    this.#apply(line);
  }

  entries(): readonly Entry[] {
    // Each message starts with an empty list, which is why the lookup below can't miss. Parts of
    // an unknown message are skipped. A map keeps a replaced entry in its old place, so an updated
    // message doesn't move to the end.
    const parts = new Map<string, Part[]>([...this.#messages.keys()].map((id) => [id, []]));
    for (const part of this.#parts.values()) parts.get(part.messageID)?.push(part);
    return [...this.#messages.values()].map((info) => ({ info, parts: parts.get(info.id)! }));
  }

  /**
   * Used both for replaying the file and for new lines, so that a restart arrives at the same
   * state.
   */
  #apply(line: JournalLine): void {
    if ('message' in line) this.#messages.set(line.message.id, line.message);
    else if ('part' in line) this.#parts.set(line.part.id, line.part);
    else {
      const part = this.#parts.get(line.partID);
      // A part saved with "Hel" and then given the delta "lo" becomes "Hello". It is a new object,
      // so entries handed out earlier keep their text.
      if (part?.type === 'text') this.#parts.set(part.id, { ...part, text: part.text + line.delta });
    }
  }
}

function readText(file: string): string {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return '';
  }
}

function readSession(file: string): Session | undefined {
  try {
    return JSON.parse(readFileSync(file, 'utf8')) as Session;
  } catch {
    return undefined;
  }
}

/**
 * The empty piece after the last newline fails to parse too, and is skipped like a broken line.
 */
function parseLine(line: string): JournalLine | undefined {
  try {
    return JSON.parse(line) as JournalLine;
  } catch {
    return undefined;
  }
}
