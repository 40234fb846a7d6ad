import { useEffect, useEffectEvent } from 'react';
import { type RelayedEvent, turnStatusOf } from '../../../../../shared/engine-event.ts';
import type { SessionRef } from '../../../../../shared/engine-session.ts';
import { engineEventHub, STREAM_RESUMED_EVENT } from '../../../../engine/engine-event-hub.ts';
import { recordsOf } from '../../../../engine/engine-record.ts';
import { bridge, refusalOf } from '../../../../page-bridge.ts';
import type { Thread } from '../../../../thread-runtime/thread.ts';
import type { MessageRecord } from '../../../../thread-runtime/thread-message.ts';
import type { ThreadRuntime } from '../../../../thread-runtime/thread-runtime.ts';
import { chatNoteOf } from '../../../../turn/messages/session-history.ts';
import type { ActiveChat } from '../../active-chat.ts';
import { followedSession, hasMissed, reloadThread } from './reload-thread.ts';

/** Shows what others than this page do in the open chat; `reopen` opens it anew. */
export function useStaleThreadCatchUp({ thread }: ThreadRuntime, chat: ActiveChat, reopen: () => Promise<void>): void {
  const reopenChat = useEffectEvent(reopen);
  const { sessionID = null, directory = '' } = followedSession(chat) ?? {};
  const overtakes = chat.unfinished?.overtakes ?? false;
  useEffect(() => {
    if (sessionID === null) return;
    const session = { sessionID, directory };
    const ends = [watchForeignTurns(thread, session, () => reopenChat()), watchNotes(thread, session, overtakes)];
    return () => {
      for (const end of ends) end();
    };
  }, [thread, sessionID, directory, overtakes]);
}

/**
 * Shows the turns that somebody else starts in an open chat, or that a view of it which is gone did, and an answer that goes
 * on although it was stopped; `reopen` opens the chat anew.
 */
function watchForeignTurns(thread: Thread, session: SessionRef, reopen: () => Promise<void>): () => void {
  const { chat } = bridge();
  let gone = false;
  let checking = false;
  /** Such a turn runs. */
  let foreign = false;

  async function check({ busy }: { readonly busy: boolean }): Promise<void> {
    if (checking || thread.state.running) return;
    checking = true;
    try {
      // The engine is as busy with a summary that the person has asked for.
      if (busy && (await chat.compaction(session.sessionID)) === 'running') return;
      foreign ||= busy;
      const status = await chat.sessionStatus(session);
      if (gone || thread.state.running || !status.ok) return;
      if (status.value !== 'idle') return await reopen();
      // It has ended meanwhile, and so may have others of which no event told.
      const ended = foreign;
      foreign = false;
      await reloadThread(thread, session, (fresh) => !gone && (ended || hasMissed(thread, fresh)));
    } finally {
      checking = false;
    }
  }

  function follow(event: RelayedEvent): void {
    const resumed = event === STREAM_RESUMED_EVENT;
    if (!resumed && event.sessionID !== session.sessionID) return;
    if (thread.state.running) {
      foreign = false;
      return;
    }
    // What fails is tried again with the next event.
    if (resumed || turnStatusOf(event) === 'busy') check({ busy: !resumed }).catch(() => {});
    if (event.type !== 'session.idle' || !foreign) return;
    foreign = false;
    void reloadThread(thread, session, () => !gone);
  }

  let running = false;
  const lookAfterStop = () => {
    const hasEnded = running && !thread.state.running;
    running = thread.state.running;
    const status = thread.state.messages.at(-1)?.status;
    // The engine may not have taken the stop.
    if (hasEnded && status?.type === 'incomplete' && status.reason === 'cancelled') {
      check({ busy: false }).catch(() => {});
    }
  };

  const ends = [engineEventHub().subscribe(follow), thread.subscribe(lookAfterStop)];
  return () => {
    gone = true;
    for (const end of ends) end();
  };
}

/**
 * Shows the notes that the application writes into an open chat. For the engine they are questions like the person's: with
 * one missing here, an edit or a branch would hit the wrong message. `overtakes`: an answer that was being written when the
 * thread was made is there in part only.
 */
function watchNotes(thread: Thread, session: SessionRef, overtakes: boolean): () => void {
  let gone = false;
  let partial = overtakes;
  let noted = overtakes;
  let looking: Promise<void> = Promise.resolve();

  async function showNotes(): Promise<void> {
    if (!noted || thread.state.running) return;
    noted = false;
    const status = await bridge().chat.sessionStatus(session).catch(refusalOf);
    // An answer that is read in its middle looks as if it had broken off. Its end leads here again.
    const isAtRest = status.ok && status.value === 'idle';
    const isWanted = (fresh: readonly MessageRecord[]) => !gone && (partial || hasMissed(thread, fresh));
    const isRead = isAtRest && (await reloadThread(thread, session, isWanted));
    if (isRead) partial = false;
    else noted = true;
  }
  const look = () => {
    looking = looking.then(showNotes).catch(console.error);
  };

  let running = false;
  const lookAfterAnswer = () => {
    const hasEnded = running && !thread.state.running;
    running = thread.state.running;
    if (hasEnded) look();
  };
  const ends = [
    engineEventHub().subscribe((event) => {
      if (event.sessionID !== session.sessionID) return;
      if (isNote(event)) noted = true;
      if (isNote(event) || event.type === 'session.idle') look();
    }),
    thread.subscribe(lookAfterAnswer),
  ];
  return () => {
    gone = true;
    for (const end of ends) end();
  };
}

function isNote({ type, properties }: RelayedEvent): boolean {
  return type === 'message.part.updated' && chatNoteOf(recordsOf([properties.part])) !== null;
}
