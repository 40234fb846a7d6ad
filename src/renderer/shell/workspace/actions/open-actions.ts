import type { LocalSession } from '../../../../shared/engine-session.ts';
import type { OpenTarget } from '../../../sidebar/rows/sidebar-row.ts';
import { messageToOpenAt } from '../../../turn/feed/reading-place.ts';
import { titlesAllDocuments } from '../../../turn/steps/document-titles.ts';
import { endAsLastShown } from '../session/last-view.ts';
import { readStoredModel } from '../stored-model.ts';
import type { ChatActionDeps } from './chat-action-deps.ts';
import { type ChatRecord, type FillsView, readMessages, withMessages } from './read-chat.ts';

type RemoteThread = Omit<Extract<OpenTarget, { kind: 'remote' }>, 'kind'>;

export interface OpenActions {
  openSession(session: LocalSession): Promise<void>;
  /** A chat that no list has on this device: if that is so, it is to be read only. */
  openRemote(thread: RemoteThread): Promise<void>;
  /** Builds the view of the open chat anew from what there is of it by now. */
  reopenActive(): Promise<void>;
}

/** So many fill the highest window, and more than that is there for whoever scrolls up at once. */
const MESSAGES_SEEN_FIRST = 20;
/** Above the message to which a chat opens. */
const MESSAGES_ABOVE = 10;

export function createOpenActions({
  open,
  hasEdits,
  ownSession,
}: Pick<ChatActionDeps, 'open' | 'hasEdits' | 'ownSession'>): OpenActions {
  const openRecord = async (record: ChatRecord, modelId?: string | null) => {
    const isWanted = open.want(record.id);
    const edited = await hasEdits(record.id);
    const fillsView: FillsView = (messages) => {
      if (messages.length < MESSAGES_SEEN_FIRST || edited || !titlesAllDocuments(messages)) return false;
      const place = messageToOpenAt(record.id);
      if (place === null) return true;
      return endAsLastShown(record.id, messages).findIndex(({ id }) => id === place) >= MESSAGES_ABOVE;
    };
    const chat = await withMessages(record, fillsView);
    if (isWanted()) open.show(chat, modelId);
  };

  const openSession = (session: LocalSession) =>
    openRecord(recordOfSession(session), readStoredModel(session.id) ?? undefined);

  return {
    openSession,
    async openRemote(thread) {
      const isWanted = open.want(thread.id);
      const own = await ownSession(thread.id);
      if (isWanted()) await (own ? openSession(own) : openRecord(recordOfThread(thread)));
    },
    async reopenActive() {
      const { chat: before } = open.state;
      if (!before || before.draft) return;
      const isWanted = open.watchWants();
      // Without an engine, one of this device was taken for another's.
      const session = before.readOnly ? await ownSession(before.id) : undefined;
      const own = session && recordOfSession(session);
      const messages = await readMessages({ ...before, ...own });
      const { chat } = open.state;
      // The answer that one sees may be another's, while the person's own message is on its way unseen.
      const { outgoing } = messages?.unfinished ?? {};
      const isUnseen = outgoing?.outcome === null && !outgoing.watched;
      if (!messages || !chat || !isWanted() || (open.thread.running && !isUnseen)) return;
      const { unfinished: _, unread: __, earlier: ___, ...record } = chat;
      const reading = (chat.reading ?? 0) + 1;
      const newer = { ...record, ...own, ...messages, reading };
      if (own) open.show(newer, readStoredModel(own.id) ?? undefined);
      else open.replace(newer);
    },
  };
}

function recordOfSession(session: LocalSession): ChatRecord {
  const { id, directory, workingDirectory, resolvedWorkingDirectory, projectID, legacy } = session;
  return {
    id,
    directory: directory ?? '',
    workingDirectory,
    resolvedWorkingDirectory,
    projectID,
    legacy,
    readOnly: false,
  };
}

function recordOfThread({ id, title }: RemoteThread): ChatRecord {
  return {
    id,
    directory: '',
    workingDirectory: null,
    resolvedWorkingDirectory: null,
    projectID: null,
    legacy: false,
    readOnly: true,
    title,
  };
}
