/*
 * Puts the window's header above the open chat, or above a notice with a retry button when the
 * engine's start has a problem. The shortcut and the menu command both start a new chat through
 * the same function.
 */
import { useState } from 'react';
import type { SessionState } from '../../shared/session-state.ts';
import { Button } from '../kit/button.tsx';
import { OrvantaMark } from '../kit/orvanta-mark.tsx';
import { AccountMenu } from './account-menu.tsx';
import { ChatSession } from './chat-session.tsx';
import { CHORDS } from './shortcuts/chords.ts';
import { useMenuCommand } from './shortcuts/use-menu-command.ts';
import { useShortcut } from './shortcuts/use-shortcut.ts';
import { useEngineStart } from './use-engine-start.ts';
import { WindowHeader } from './window-header.tsx';

const MARK_SIZE = 18;

/** The main screen of a signed-in person. */
export function ChatWorkspace({ state }: { state: SessionState }) {
  const { ready, problem, bootstrap, getModelId } = useEngineStart();
  // Serves only as the key of ChatSession. Going from 0 to 1 unmounts the old chat, which disposes
  // of its thread, and mounts one with a runtime of its own.
  const [chat, setChat] = useState(0);
  const startChat = () => setChat((current) => current + 1);
  useShortcut([CHORDS.newChat], startChat);
  useMenuCommand('new-chat', startChat);
  return (
    <div className="flex h-full flex-col">
      <WindowHeader>
        <span className="mr-auto flex items-center gap-2 px-2 font-semibold">
          <OrvantaMark size={MARK_SIZE} />
          Orvanta
        </span>
        <AccountMenu serverOrigin={state.serverOrigin} />
      </WindowHeader>
      {problem === null ? (
        <ChatSession key={chat} ready={ready} getModelId={getModelId} />
      ) : (
        <IdlePane message={problem} onRetry={() => void bootstrap()} />
      )}
    </div>
  );
}

/**
 * Takes the chat's place, so the open chat is unmounted while a problem is shown, and a new one is
 * mounted once it has gone.
 */
function IdlePane({ message, onRetry }: { message: string; onRetry: () => void }) {
  return (
    <main className="flex flex-1 flex-col items-center justify-center gap-4 px-4 pb-12 text-center">
      <p role="alert" className="max-w-prose text-balance">
        {message}
      </p>
      <Button look="primary" onClick={onRetry}>
        Повторить
      </Button>
    </main>
  );
}
