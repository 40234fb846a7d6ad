import { useEffect } from 'react';
import type { Thread } from '../../../thread-runtime/thread.ts';
import type { OpenChat } from '../actions/open-chat.ts';

/** Lets those who leave or reopen the chat know what is going on in it. */
export function useThreadReport(thread: Thread, { reportThread }: OpenChat): void {
  useEffect(() => {
    const report = () => reportThread({ running: thread.state.running, started: thread.state.messages.length > 0 });
    report();
    const stop = thread.subscribe(report);
    return () => {
      stop();
      reportThread({ running: false, started: false });
    };
  }, [thread, reportThread]);
}
