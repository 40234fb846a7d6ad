/*
 * Draws the header of the open chat. While the chat is a draft whose thread isn't running, the
 * header also holds a switch that makes the chat temporary or ordinary.
 */
import { focusComposer } from '../../../composer/focus-composer.ts';
import { ComposerTemporaryToggle } from '../../../composer/temporary/temporary-toggle.tsx';
import { chordLabel } from '../../../shortcuts/chord-label.ts';
import { CHORDS } from '../../../shortcuts/chords.ts';
import { useThread } from '../../../thread-runtime/use-thread.ts';
import type { ActiveChat } from '../active-chat.ts';
import { useWorkspace } from '../workspace-context.ts';
import { ChatHeader } from './chat-header.tsx';

export function SessionHeader({ chat, title }: { readonly chat: ActiveChat; readonly title: string }) {
  const { actions } = useWorkspace();
  // A chat may carry neither flag: it then counts as not temporary and no longer a draft, so it
  // gets no switch.
  const { temporary = false, draft = false } = chat;
  const running = useThread((state) => state.running);
  const toggle = (pressed: boolean) => {
    // The workspace is told first, then the focus goes to the composer.
    actions.toggleTemporary(pressed);
    focusComposer();
  };
  return (
    <ChatHeader title={title} temporary={temporary}>
      {/* A chat that is being made stays as it was when its first message was sent. */}
      {draft && !running && (
        <ComposerTemporaryToggle
          pressed={temporary}
          hint={chordLabel(CHORDS.newTemporaryChat).hint}
          onChange={toggle}
        />
      )}
    </ChatHeader>
  );
}
