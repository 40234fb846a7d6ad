/*
 * Draws the bar over a chat in two layers: a plain layout with a title and slots, and a version
 * for an open chat that fills the slots from the workspace, the chat panel and the thread. Data
 * comes down as props, while presses go back through the workspace's actions and the panel's
 * toggles. Whether the chat is a draft, temporary, read-only or running decides which controls are
 * there.
 */
import type { ReactNode } from 'react';
import type { ListedPreset } from '../../../../contract/presets.ts';
import { TemporaryHeaderMark, TemporaryToggle } from '../../../composer/temporary-signs.tsx';
import { openPresetScreen } from '../../../cover/cover-store.ts';
import { focusComposer } from '../../../kit/focus-composer.ts';
import { PresetCrumb } from '../../../presets/preset-crumb.tsx';
import { CHORDS, chordLabel } from '../../../shortcuts/chords.ts';
import { useThread } from '../../../thread-runtime/use-thread.ts';
import { ChatModeButtons } from '../../context/chat-mode-buttons.tsx';
import type { ContextColumnState } from '../../context/use-context-column.ts';
import type { ActiveChat } from '../active-chat.ts';
import { useChatPanel } from '../chat-panel.tsx';
import { useWorkspace } from '../workspace-services.ts';
import { ChatMenu } from './chat-menu.tsx';
import { FolderChip } from './folder-chip.tsx';

interface ChatHeaderProps {
  readonly title: string;
  readonly temporary?: boolean;
  /** Where the chat comes from, before its title. */
  readonly crumb?: ReactNode;
  /** Beside the title. */
  readonly folder?: ReactNode;
  /** At the right end. */
  readonly children?: ReactNode;
}

/** It keeps clear of the buttons that float over the window's upper corners. */
export function ChatHeader({ title, temporary = false, crumb, folder, children }: ChatHeaderProps) {
  // The left padding is the larger of 1.25rem and the toggle's inset plus 0.5rem: an inset of 0
  // gives 1.25rem, one of 3rem gives 3.5rem. The right one always adds its inset to 0.75rem.
  return (
    <header className="@container flex h-12 shrink-0 items-center gap-2 pr-[calc(0.75rem+var(--header-controls-inset))] pl-[max(1.25rem,calc(0.5rem+var(--sidebar-toggle-inset)))]">
      {crumb}
      <h1 title={title} className="min-w-0 truncate font-medium">
        {title}
      </h1>
      {temporary && <TemporaryHeaderMark />}
      {folder}
      <div className="ml-auto flex shrink-0 items-center gap-1">{children}</div>
    </header>
  );
}

interface SessionHeaderProps {
  readonly chat: ActiveChat;
  readonly title: string;
  /** That the chat was started from. */
  readonly preset: ListedPreset | null;
  readonly context: ContextColumnState['button'];
}

export function SessionHeader({ chat, title, preset, context }: SessionHeaderProps) {
  const { actions } = useWorkspace();
  const { temporary = false, draft = false } = chat;
  // `browser` may be missing, and then its button gets no props at all. An empty shelf keeps the
  // dashboard button but marks it as unavailable.
  const { dashboards, browser, dashboard } = useChatPanel();
  // Needed beside `draft`: while the first answer runs the record can still say draft, and this
  // flag alone takes the temporary toggle away.
  const running = useThread((state) => state.running);
  const toggle = (pressed: boolean) => {
    actions.toggleTemporary(pressed);
    // The press has moved the focus to the toggle; this hands it back, whichever way the toggle
    // went.
    focusComposer();
  };
  return (
    <ChatHeader
      title={title}
      temporary={temporary}
      crumb={preset && <PresetCrumb preset={preset.document} onOpen={() => openPresetScreen(preset.id)} />}
      folder={!chat.readOnly && <FolderChip {...chat} onChange={(folder) => void actions.changeFolder(folder)} />}
    >
      {/* A chat that is being made stays as it was when its first message was sent. */}
      {draft && !running && chat.presetId === undefined && (
        <TemporaryToggle pressed={temporary} hint={chordLabel(CHORDS.newTemporaryChat).hint} onChange={toggle} />
      )}
      <ChatModeButtons
        context={context}
        {...(browser && { browser: { pressed: browser.inFront, toggle: browser.toggle } })}
        {...(!temporary && {
          dashboard: {
            pressed: dashboard.inFront,
            available: dashboards.shelf.length > 0,
            toggle: dashboard.toggle,
          },
        })}
      />
      {!draft && <ChatMenu chat={chat} title={title} />}
    </ChatHeader>
  );
}
