import { useEffect } from 'react';
import { bridge } from '../../page-bridge.ts';
import { useSelected } from '../../state/observable.ts';
import { sessionIdOf } from './active-chat.ts';
import type { OpenChat } from './open-chat.ts';

/** Whether the agent may use the browser behind the person's back: the main process forgets it when it ends. */
export function useBrowserAgentMode(open: OpenChat): void {
  const sessionID = useSelected(open, ({ chat, opening }) => (opening === null ? sessionIdOf(chat) : null));
  const mode = useSelected(open, (state) => (state.mode === 'auto' ? 'auto' : 'manual'));
  useEffect(() => {
    if (sessionID !== null)
      bridge()
        .browser.agentMode({ sessionID, mode })
        .catch(() => {});
  }, [sessionID, mode]);
}
