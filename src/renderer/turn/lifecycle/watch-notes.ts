import type { SessionRef } from '../../../shared/chat-session.ts';
import type { RelayedEvent } from '../../../shared/engine-event.ts';
import type { Thread } from '../../thread-runtime/thread.ts';
import { engineEventHub } from '../following/engine-event-hub.ts';
import { chatNoteOf } from '../messages/chat-note.ts';
import { recordsOf } from '../messages/engine-record.ts';
import { hasMissed, reloadThread } from './reload-thread.ts';

/**
 * Shows the notes that the application writes into an open chat. For the engine they are questions like the person's: with
 * one missing here, an edit or a branch would hit the wrong message.
 */
export function watchNotes(thread: Thread, session: SessionRef): () => void {
  let gone = false;
  let noted = false;

  const showNotes = () => {
    if (!noted || thread.state.running) return;
    noted = false;
    void reloadThread(thread, session, (fresh) => !gone && hasMissed(thread, fresh));
  };
  const ends = [
    engineEventHub().subscribe((event) => {
      if (event.sessionID !== session.sessionID || !isNote(event)) return;
      noted = true;
      showNotes();
    }),
    thread.subscribe(showNotes),
  ];
  return () => {
    gone = true;
    for (const end of ends) end();
  };
}

function isNote({ type, properties }: RelayedEvent): boolean {
  return type === 'message.part.updated' && chatNoteOf(recordsOf([properties.part])) !== null;
}
