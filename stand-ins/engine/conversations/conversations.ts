import { mkdirSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { messageOf } from '../../../src/shared/message-of.ts';
import { replaceFile } from '../../replace-file.ts';
import { ENGINE_VERSION } from '../protocol.ts';
import type { EventFeed, EventProperties, EventType } from '../server/event-feed.ts';
import type { Entry, Message, Part, Session } from './conversation.ts';
import { identifier } from './identifier.ts';
import { Journal } from './journal.ts';

export const UNTITLED = 'Новый чат';

const SESSION_FILE = 'session.json';
const JOURNAL_FILE = 'messages.jsonl';

type SessionChange = Partial<Pick<Session, 'directory' | 'title' | 'metadata' | 'permission'>>;

type NewSession = SessionChange & { readonly directory: string; readonly parentID?: string };

/** Every change is on disk before anybody hears of it. What comes for a conversation that is gone is dropped. */
export interface Conversations {
  sessions(): readonly Session[];
  session(id: string): Session | undefined;
  begin(wanted: NewSession, history?: (sessionID: string) => readonly Entry[]): Session;
  change(id: string, change: SessionChange): Session | undefined;
  /** What follows from a message that is written: it counts also where the disk is full by now. */
  follow(id: string, change?: SessionChange): void;
  /** The conversation and its subtasks, innermost first. */
  withSubtasks(id: string): readonly Session[];
  remove(id: string): void;

  /** Without what was taken back. */
  entries(sessionID: string): readonly Entry[];
  /** The same without the messages that wait for their turn. */
  entriesSoFar(sessionID: string): readonly Entry[];
  /** A message that waits for its turn stands last, whatever is written meanwhile. */
  saveMessage(message: Message): void;
  /** A new message with its parts, in the place of what was taken back: that can't return from here on. */
  addMessage(entry: Entry, options?: { readonly waits: boolean }): void;
  savePart(part: Part): void;
  /** Only what is new is written and told: a long text costs no more for each word than a short one. */
  appendText(part: Part, delta: string): void;
  removeMessage(sessionID: string, id: string): void;
  removePart(part: Part): void;

  /** Hides a message and all that follow it. */
  takeBack(sessionID: string, messageID: string): void;
  /** Shows again what was taken back. */
  giveBack(sessionID: string): void;
}

export function createConversations({
  folder,
  events,
  keepsMetadata = true,
}: {
  readonly folder: string;
  readonly events: EventFeed;
  /** Whether what others have noted on a message's parts comes back with them. */
  readonly keepsMetadata?: boolean | undefined;
}): Conversations {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const sessions = new Map<string, Session>();
  const journals = new Map<string, Journal>();
  for (const id of readdirSync(folder)) {
    const session = readSession(join(folder, id, SESSION_FILE));
    if (session) sessions.set(id, session);
  }

  const journalOf = (sessionID: string) => {
    const journal = journals.get(sessionID) ?? new Journal(join(folder, sessionID, JOURNAL_FILE));
    journals.set(sessionID, journal);
    return journal;
  };
  const publish = <Type extends EventType>(type: Type, properties: EventProperties<Type>) =>
    events.publish(sessions.get(properties.sessionID)!.directory, type, properties);

  function save(session: Session): Session {
    replaceFile(join(folder, session.id, SESSION_FILE), JSON.stringify(session));
    sessions.set(session.id, session);
    return session;
  }

  function saveIfPossible(session: Session): Session {
    try {
      return save(session);
    } catch (error) {
      console.warn(`The record of ${session.id} waits for its next change: ${messageOf(error)}`);
      sessions.set(session.id, session);
      return session;
    }
  }

  function update(id: string, changed: (session: Session) => Session, keep = save): Session | undefined {
    const session = sessions.get(id);
    if (!session) return undefined;
    const info = keep({ ...changed(session), time: { ...session.time, updated: Date.now() } });
    publish('session.updated', { sessionID: id, info });
    return info;
  }

  function withSubtasks(id: string): readonly Session[] {
    const session = sessions.get(id);
    if (!session) return [];
    const subtasks = [...sessions.values()].filter(({ parentID }) => parentID === id);
    return [...subtasks.flatMap((subtask) => withSubtasks(subtask.id)), session];
  }

  /** The messages, and where the hidden ones begin. */
  function split(sessionID: string, options?: { readonly waiting: boolean }) {
    const messageID = sessions.get(sessionID)?.revert?.messageID;
    const all = sessions.has(sessionID) ? journalOf(sessionID).entries(options) : [];
    const hiddenFrom = messageID ? all.findIndex(({ info }) => info.id === messageID) : -1;
    return hiddenFrom === -1
      ? { shown: all, hidden: [] }
      : { shown: all.slice(0, hiddenFrom), hidden: all.slice(hiddenFrom) };
  }

  function giveBack(sessionID: string, keep = save): void {
    if (sessions.get(sessionID)?.revert) update(sessionID, ({ revert: _, ...session }) => session, keep);
  }

  return {
    sessions: () => [...sessions.values()],
    session: (id) => sessions.get(id),
    begin(wanted, history) {
      const now = Date.now();
      const session: Session = {
        id: identifier('ses'),
        projectID: 'global',
        title: UNTITLED,
        version: ENGINE_VERSION,
        metadata: {},
        ...wanted,
        time: { created: now, updated: now },
      };
      mkdirSync(join(folder, session.id), { mode: 0o700 });
      for (const { info, parts } of history?.(session.id) ?? []) {
        journalOf(session.id).add({ message: info });
        for (const part of parts) journalOf(session.id).add({ part });
      }
      // Only this makes it a conversation: a kill before it leaves none with half its messages.
      save(session);
      publish('session.created', { sessionID: session.id, info: session });
      return session;
    },
    change: (id, change) => update(id, (session) => ({ ...session, ...change })),
    follow: (id, change) => void update(id, (session) => ({ ...session, ...change }), saveIfPossible),
    withSubtasks,
    remove(id) {
      const info = sessions.get(id);
      if (!info) return;
      rmSync(join(folder, id), { recursive: true, force: true });
      publish('session.deleted', { sessionID: id, info });
      sessions.delete(id);
      journals.delete(id);
    },

    entries: (sessionID) => split(sessionID).shown,
    entriesSoFar: (sessionID) => split(sessionID, { waiting: false }).shown,
    saveMessage(message) {
      const { sessionID } = message;
      if (!sessions.has(sessionID)) return;
      journalOf(sessionID).add({ message });
      publish('message.updated', { sessionID, info: message });
    },
    addMessage({ info, parts: given }, { waits } = { waits: false }) {
      const { sessionID } = info;
      if (!sessions.has(sessionID)) return;
      const parts = keepsMetadata ? given : given.map(withoutMetadata);
      const { hidden } = split(sessionID);
      const insteadOf = hidden[0]?.info.id;
      journalOf(sessionID).add({ message: info, parts, ...(waits && { waits }), ...(insteadOf && { insteadOf }) });
      for (const { info: gone } of hidden) publish('message.removed', { sessionID, messageID: gone.id });
      publish('message.updated', { sessionID, info });
      for (const part of parts) publish('message.part.updated', { sessionID, part });
      giveBack(sessionID, saveIfPossible);
    },
    savePart(part) {
      const { sessionID } = part;
      if (!sessions.has(sessionID)) return;
      journalOf(sessionID).add({ part });
      publish('message.part.updated', { sessionID, part });
    },
    appendText({ id: partID, sessionID, messageID }, delta) {
      if (!sessions.has(sessionID)) return;
      journalOf(sessionID).add({ delta, partID });
      publish('message.part.delta', { sessionID, messageID, partID, field: 'text', delta });
    },
    removeMessage(sessionID, messageID) {
      if (!sessions.has(sessionID)) return;
      journalOf(sessionID).add({ removed: messageID });
      publish('message.removed', { sessionID, messageID });
    },
    removePart({ id: partID, sessionID, messageID }) {
      if (!sessions.has(sessionID)) return;
      journalOf(sessionID).add({ removed: partID });
      publish('message.part.removed', { sessionID, messageID, partID });
    },

    takeBack: (sessionID, messageID) => void update(sessionID, (session) => ({ ...session, revert: { messageID } })),
    giveBack: (sessionID) => giveBack(sessionID),
  };
}

function withoutMetadata(part: Part): Part {
  if (part.type !== 'text') return part;
  const { metadata: _, ...kept } = part;
  return kept;
}

/** A damaged one is left where it is, and its conversation isn't listed. */
function readSession(file: string): Session | null {
  try {
    return JSON.parse(readFileSync(file, 'utf8')) as Session;
  } catch (error) {
    // A kill can leave a folder without one.
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') {
      console.warn(`${file} can't be read, so its conversation isn't listed`);
    }
    return null;
  }
}
