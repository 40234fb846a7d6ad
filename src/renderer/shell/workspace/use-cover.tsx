import { useQuery } from '@tanstack/react-query';
import { type ReactNode, useEffect } from 'react';
import { flushSync } from 'react-dom';
import type { ArtifactSummary } from '../../../contract/artifacts.ts';
import type { LocalSession } from '../../../shared/engine-session.ts';
import { closeCover, useOpenCover } from '../../cover/cover-store.ts';
import { DashboardsScreen } from '../../dashboards/screen/dashboards-screen.tsx';
import { focusComposer } from '../../kit/focus-composer.ts';
import { toast } from '../../kit/toast-store.ts';
import { MyFilesScreen } from '../../library/my-files-screen.tsx';
import { useLiveStore } from '../../live/live-provider.tsx';
import { listedPreset, usePresets } from '../../presets/preset-list.ts';
import { AllChatsScreen } from '../../sidebar/all-chats/all-chats-screen.tsx';
import { PresetScreen } from '../../sidebar/preset-screen.tsx';
import { localSessionsQuery, rootSessions } from '../../sidebar/queries/local-sessions.ts';
import { useFirstWords } from '../../sidebar/rows/first-words.ts';
import { threadTitle } from '../../sidebar/rows/thread-titles.ts';
import { useSelected } from '../../state/observable.ts';
import { TasksScreen } from '../../tasks/tasks-screen.tsx';
import { leaveNarrowSidebar } from '../layout/workspace-layout.tsx';
import { sessionIdOf } from './active-chat.ts';
import { useChatPanel } from './chat-panel.tsx';
import { useWorkspace } from './workspace-services.ts';

/** The screen that lies over the chat, if one does. */
export function useCover(): ReactNode {
  const activeId = useSelected(useWorkspace().open, ({ chat }) => sessionIdOf(chat));
  const cover = useOpenCover();
  switch (cover?.screen) {
    case 'chats':
      return <AllChats activeId={activeId} />;
    case 'dashboards':
      return <AllDashboards activeId={activeId} />;
    case 'tasks':
      return <AllTasks activeId={activeId} />;
    case 'files':
      return <MyFilesScreen key={cover.query} query={cover.query} activeId={activeId} onClose={closeCover} />;
    case 'preset':
      return <ChatsOfPreset key={cover.presetId} presetId={cover.presetId} activeId={activeId} />;
    case undefined:
      return null;
  }
}

function AllChats({ activeId }: { readonly activeId: string | null }) {
  const { actions } = useWorkspace();
  return (
    <AllChatsScreen
      activeId={activeId}
      local={useRootSessions() ?? NO_SESSIONS}
      onOpen={actions.openTarget}
      onClose={closeCover}
      onActiveDeleted={actions.newChat}
    />
  );
}

const NO_SESSIONS: readonly LocalSession[] = [];

/** The chats of this device; nothing while they aren't known. */
function useRootSessions(): readonly LocalSession[] | undefined {
  return useQuery({ ...localSessionsQuery(useLiveStore()), enabled: false, select: rootSessions }).data;
}

interface ChatsOfPresetProps {
  readonly presetId: string;
  readonly activeId: string | null;
}

function ChatsOfPreset({ presetId, activeId }: ChatsOfPresetProps) {
  const { actions } = useWorkspace();
  const preset = listedPreset(usePresets(), presetId)?.document;
  const local = useRootSessions() ?? NO_SESSIONS;
  const isGone = preset === undefined;
  // Somebody has switched it off meanwhile.
  useEffect(() => {
    if (isGone) closeCover();
  }, [isGone]);
  if (!preset) return null;
  return (
    <PresetScreen
      {...{ presetId, preset, activeId, local }}
      onOpen={actions.openTarget}
      onNewChat={() => actions.newPresetChat(presetId)}
      onClose={closeCover}
      onActiveDeleted={actions.newChat}
    />
  );
}

function AllTasks({ activeId }: { readonly activeId: string | null }) {
  const { actions } = useWorkspace();
  const { known } = useFirstWords();
  return (
    <TasksScreen
      activeId={activeId}
      sessions={useRootSessions()}
      titleOf={(session) => threadTitle(session, known)}
      onOpen={(session) => actions.openTarget({ kind: 'local', session })}
      onClose={closeCover}
    />
  );
}

const CHATS_UNKNOWN = {
  title: 'Чат пока не открыть',
  description: 'Ассистент ещё не запущен. Попробуйте чуть позже.',
};

/** Each opens beside the chat that it comes from. */
function AllDashboards({ activeId }: { readonly activeId: string | null }) {
  const { actions } = useWorkspace();
  const { dashboards } = useChatPanel();
  const { data: sessions } = useQuery({ ...localSessionsQuery(useLiveStore()), enabled: false });
  const openChatOf = (dashboard: ArtifactSummary) => {
    const { sourceThreadId: id } = dashboard;
    const session = sessions?.find((known) => known.id === id);
    if (sessions || id === null) dashboards.summon(dashboard, id === activeId ? null : id);
    if (session) actions.openTarget({ kind: 'local', session });
    else if (id === null) {
      flushSync(closeCover);
      leaveNarrowSidebar();
      focusComposer();
    } else if (sessions) actions.openTarget({ kind: 'remote', id, title: null });
    // One of this device would be taken for another's, and could only be read.
    else toast(CHATS_UNKNOWN);
  };
  return <DashboardsScreen activeId={activeId} onOpen={openChatOf} onClose={closeCover} />;
}
