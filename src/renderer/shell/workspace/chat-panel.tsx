import { createContext, type ReactNode, useContext, useEffect, useState } from 'react';
import { flushSync } from 'react-dom';
import { ChatLink } from '../../answer/drawing/answer-link.tsx';
import { closeCover, openMyFilesAt, useOpenCover } from '../../cover/cover-store.ts';
import { ArtifactPanel } from '../../dashboards/panel/artifact-panel.tsx';
import { useArtifactPanel } from '../../dashboards/panel/use-artifact-panel.ts';
import type { SourceOpeners } from '../../dashboards/view-services.ts';
import { focusComposer } from '../../kit/focus-composer.ts';
import { focusTaken } from '../../kit/focus-return.ts';
import { usePendingDecision } from '../../permissions/asked-requests.ts';
import { useSelected } from '../../state/observable.ts';
import type { Attachment } from '../../thread-runtime/attachment.ts';
import { type SidePanel, useSidePanel } from '../layout/use-side-panel.ts';
import { sessionIdOf } from './active-chat.ts';
import { useWorkspace } from './workspace-services.ts';

/** What stands beside the open chat. */
interface ChatPanel {
  readonly side: SidePanel;
  readonly dashboards: ReturnType<typeof useArtifactPanel>;
}

const ChatPanelContext = createContext<ChatPanel | null>(null);

export const ChatPanelProvider = ChatPanelContext.Provider;

export function useChatPanel(): ChatPanel {
  const panel = useContext(ChatPanelContext);
  if (panel === null) throw new Error('useChatPanel must be used inside the workspace');
  return panel;
}

/** The side panel's state, and what it shows; null while it is closed. */
export function useSidePanelOfChat(): ChatPanel & { readonly node: ReactNode } {
  const { open, composerSink, messageOpener, requests } = useWorkspace();
  const chat = useSelected(open, (state) => state.chat);
  const isCovered = useOpenCover() !== null;
  const isDeciding = usePendingDecision(requests.asked, sessionIdOf(chat)) !== null;
  const dashboards = useArtifactPanel(chat && (chat.viewKey ?? chat.id), () => side.show());
  const { picture, pictures } = dashboards;
  const side = useSidePanel({
    available: chat !== null,
    showable: picture !== null,
    besideOnly: isDeciding,
    cover: { on: isCovered, lift: closeCover },
    reopen: dashboards.showPictures,
  });
  useEffect(() => {
    if (!side.open) return;
    return () => {
      if (!focusTaken()) focusComposer();
    };
  }, [side.open]);

  const [openers] = useState<SourceOpeners>(() => ({
    Link: ChatLink,
    openFile: openMyFilesAt,
    openMessage: (id) => messageOpener.current?.(id),
  }));
  const toChat = (chip: Attachment) => {
    composerSink.current?.(chip);
    // What was put there is seen, and can be written about at once.
    flushSync(side.uncoverChat);
    focusComposer();
  };
  const canWrite = chat !== null && !chat.readOnly && !chat.temporary && !chat.unread;

  return {
    side,
    dashboards,
    node: side.open && picture && (
      <ArtifactPanel
        pictures={pictures}
        picture={picture}
        maximized={side.maximized}
        openers={openers}
        onSelect={dashboards.open}
        onClose={dashboards.close}
        onToggleMaximized={side.toggleMaximized}
        onClosePanel={side.close}
        onToChat={canWrite ? toChat : undefined}
      />
    ),
  };
}
