/*
 * Turns the cover store's current entry into the screen laid over the chat, and ties that screen
 * to the workspace's actions. Every screen gets the open chat's id and closeCover. The lists of
 * local chats are read from the query cache without asking for a fetch, so they may still be
 * undefined. The longest path is a dashboard's: its source chat is looked up among the local
 * sessions, then among the cached rows, then on the server, and the dashboard is summoned beside
 * whichever chat results.
 */
import { type QueryClient, useQuery, useQueryClient } from '@tanstack/react-query';
import { type ReactNode, useEffect, useRef } from 'react';
import { flushSync } from 'react-dom';
import type { ArtifactSummary } from '../../../contract/artifacts.ts';
import type { LocalSession } from '../../../shared/engine-session.ts';
import { success } from '../../../shared/result.ts';
import { closeCover, useOpenCover } from '../../cover/cover-store.ts';
import { DashboardsScreen } from '../../dashboards/screen/dashboards-screen.tsx';
import { focusComposer } from '../../kit/focus-composer.ts';
import { toast } from '../../kit/toast-store.ts';
import { MyFilesScreen } from '../../library/my-files-screen.tsx';
import { useLiveStore } from '../../live/live-provider.tsx';
import { bridge, refusalOf } from '../../page-bridge.ts';
import { listedPreset, usePresets } from '../../presets/preset-list.ts';
import { AllChatsScreen } from '../../sidebar/all-chats/all-chats-screen.tsx';
import { PresetScreen } from '../../sidebar/preset-screen.tsx';
import { cachedRow } from '../../sidebar/queries/edit-overlays.ts';
import { localSessionsQuery, rootSessions } from '../../sidebar/queries/local-sessions.ts';
import { useFirstWords } from '../../sidebar/rows/first-words.ts';
import type { OpenTarget } from '../../sidebar/rows/sidebar-row.ts';
import { serverTitle, threadTitle } from '../../sidebar/rows/thread-titles.ts';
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
      // The key makes a new query mount a new screen, so no state of the former search is carried
      // over.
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

/**
 * One shared array, so that the fallback keeps its identity between renders; a literal in the
 * component would look like a new list each time.
 */
const NO_SESSIONS: readonly LocalSession[] = [];

/** The chats of this device; nothing while they aren't known. */
function useRootSessions(): readonly LocalSession[] | undefined {
  // With enabled false this only watches the cache entry: mounting a screen starts no fetch, and
  // data stays undefined until the query is filled from elsewhere.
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
    // Closing changes a store that other components read, so it waits for the effect; the render
    // before it gives null.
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

/**
 * Here undefined is passed on instead of an empty list, which keeps "not known yet" apart from "no
 * chats".
 */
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

/** Each opens beside the chat that it comes from, or beside the open one where that is gone. */
function AllDashboards({ activeId }: { readonly activeId: string | null }) {
  const { open, actions } = useWorkspace();
  const { dashboards } = useChatPanel();
  const cache = useQueryClient();
  const { data: sessions } = useQuery({ ...localSessionsQuery(useLiveStore()), enabled: false });
  // The dashboard clicked last, compared by identity once a lookup ends. A ref, since changing it
  // needn't render anything.
  const chosen = useRef<ArtifactSummary | null>(null);
  useEffect(
    () => () => {
      // Leaving the screen voids a lookup still under way: null is never the dashboard it was
      // started for.
      chosen.current = null;
    },
    [],
  );

  // The order matters: flushSync takes the cover off the page before focusComposer runs, because
  // the composer can't take the focus while a screen lies over it.
  const openHere = (dashboard: ArtifactSummary) => {
    dashboards.summon(dashboard, null);
    flushSync(closeCover);
    leaveNarrowSidebar();
    focusComposer();
  };
  const openChatOf = async (dashboard: ArtifactSummary) => {
    chosen.current = dashboard;
    const { sourceThreadId: id } = dashboard;
    // Without a source chat, or with the source already open, there is nothing to look up or
    // switch to.
    if (id === null || id === activeId) return openHere(dashboard);
    // One of this device would be taken for another's, and could only be read.
    if (!sessions) return void toast(CHATS_UNKNOWN);
    const session = sessions.find((known) => known.id === id);
    const target = session ? ({ kind: 'local', session } as const) : await remoteChat(cache, id);
    // The server may take a while, and activeId is still the one from the click, whereas
    // open.state is current. If A is clicked, then B during A's lookup, chosen holds B and A's
    // answer is dropped; the same goes for a chat opened meanwhile.
    if (chosen.current !== dashboard || sessionIdOf(open.state.chat) !== activeId) return;
    // The summoning is handed to openTarget as a callback, with the source chat's id, since that
    // chat isn't the open one yet.
    if (target) actions.openTarget(target, () => dashboards.summon(dashboard, id));
    else openHere(dashboard);
  };
  return (
    <DashboardsScreen activeId={activeId} onOpen={(dashboard) => void openChatOf(dashboard)} onClose={closeCover} />
  );
}

/** A chat that isn't on this device; null where the server has none either. */
async function remoteChat(cache: QueryClient, id: string): Promise<OpenTarget | null> {
  const listed = cachedRow(cache, id);
  // A cached row spares the call to the server, and success gives it the same shape as a probe's
  // answer. A rejected probe passes through refusalOf instead of throwing; a result that isn't ok
  // becomes null, and openChatOf then uses the open chat.
  const thread = listed ? success(listed) : await bridge().chat.probeThread(id).catch(refusalOf);
  return thread.ok ? { kind: 'remote', id, title: serverTitle(thread.value) } : null;
}
