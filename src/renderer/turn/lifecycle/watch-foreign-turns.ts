import type { SessionRef } from '../../../shared/chat-session.ts';
import type { RelayedEvent } from '../../../shared/engine-event.ts';
import { turnStatusOf } from '../../../shared/turn-status.ts';
import { bridge } from '../../bridge.ts';
import type { ThreadRuntime } from '../../thread-runtime/thread-runtime.ts';
import { engineEventHub, STREAM_RESUMED_EVENT } from '../following/engine-event-hub.ts';
import { turnActivity } from '../following/turn-activity.ts';
import { hasMissed, reloadThread } from './reload-thread.ts';

/** Shows the turns that somebody else starts in an open chat; `reopen` opens it anew, with this text in the composer. */
export function watchForeignTurns(
  { thread, composer }: ThreadRuntime,
  session: SessionRef,
  reopen: (typed: string) => Promise<void>,
): () => void {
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
      if (status.value !== 'idle') return await reopen(composer.state.text);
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
    if (thread.state.running || (!resumed && turnActivity().runs(session.sessionID))) {
      foreign = false;
      return;
    }
    // What fails is tried again with the next event.
    if (resumed || turnStatusOf(event) === 'busy') check({ busy: !resumed }).catch(() => {});
    if (event.type !== 'session.idle' || !foreign) return;
    foreign = false;
    void reloadThread(thread, session, () => !gone);
  }

  const stop = engineEventHub().subscribe(follow);
  return () => {
    gone = true;
    stop();
  };
}
