/*
 * Builds the screen of a signed-in person. WorkspaceScope makes one set of services out of the
 * live store, the query cache and the remembered first words, and hands it down by context.
 * Workspace takes it from there, subscribes its parts to the bridge and to the engine for as long
 * as it is mounted, and passes their state and actions to the sidebar, the main pane, the side
 * panel and the dialogs. Chats picked in the sidebar or in the search palette go through the same
 * handler, and questions come back as the answer to a confirm dialog.
 */
import { CancelledError, useQueryClient } from '@tanstack/react-query';
import { useEffect, useMemo, useState } from 'react';
import type { LocalSession } from '../../../shared/engine-session.ts';
import type { SessionState } from '../../../shared/session-state.ts';
import { TemporaryFrame } from '../../composer/temporary-signs.tsx';
import { followSignIns } from '../../connectors/person-connections.ts';
import { keepTurnActivity } from '../../engine/turn-activity.ts';
import { ConfirmDialog } from '../../kit/confirm-dialog.tsx';
import { focusComposer } from '../../kit/focus-composer.ts';
import { useLive, useLiveStore } from '../../live/live-provider.tsx';
import { isAtWork, threadOf } from '../../live/live-state.ts';
import { countRunningTurns } from '../../live/live-store.ts';
import { usePerson } from '../../organisation/person.ts';
import { bridge } from '../../page-bridge.ts';
import { useAboutNews } from '../../settings/about/about-news.ts';
import { openSettings } from '../../settings/settings-opening.ts';
import { ShortcutsDialog } from '../../shortcuts/shortcuts-dialog.tsx';
import { patchThreads } from '../../sidebar/edits/patch-threads.ts';
import { type RowMenuEnv, RowMenuEnvContext } from '../../sidebar/list/row-actions.ts';
import { LOCAL_SESSIONS_KEY, localSessionsQuery, rereadLocalSessions } from '../../sidebar/queries/local-sessions.ts';
import { useFirstWords } from '../../sidebar/rows/first-words.ts';
import type { OpenTarget } from '../../sidebar/rows/sidebar-row.ts';
import { SearchPalette } from '../../sidebar/search/search-palette.tsx';
import { Sidebar, SidebarScope } from '../../sidebar/sidebar.tsx';
import { SpiritLayer } from '../../spirit/spirit-layer.tsx';
import { useSelected } from '../../state/observable.ts';
import { useCopyPassages } from '../../turn/feed/copy-passages.ts';
import { useSelectConversation } from '../../turn/feed/select-conversation.ts';
import { AccountMenu } from '../account-menu.tsx';
import { EngineStallBanner } from '../engine/engine-trouble.tsx';
import { engineStall } from '../engine/engine-wording.ts';
import { SidebarFooter } from '../footer/sidebar-footer.tsx';
import { WorkspaceLayout } from '../layout/workspace-layout.tsx';
import { sidebarActiveId } from './active-chat.ts';
import { ChatPanelProvider, useSidePanelOfChat } from './chat-panel.tsx';
import { presetOfChat } from './chat-preset.ts';
import { MainPane } from './main-pane.tsx';
import { useNotices } from './notices/use-notices.ts';
import { usePresetOpener } from './preset-opener.ts';
import type { Questions } from './questions.ts';
import { chatMarkdown } from './session/chat-markdown.ts';
import { useBrowserAgentMode } from './use-browser-agent-mode.ts';
import { useCover } from './use-cover.tsx';
import { createWorkspaceServices, useWorkspace, WorkspaceProvider } from './workspace-services.ts';
import { WorkspaceBugReport, WorkspaceSettings } from './workspace-settings.tsx';

/** All that exists only while a person is signed in. */
export function ChatWorkspace({ state }: { state: SessionState }) {
  return (
    <SidebarScope>
      <WorkspaceScope state={state} />
    </SidebarScope>
  );
}

/**
 * Has to stay above Workspace: both Workspace and useRowMenuEnv read the services from the
 * provider rendered here.
 */
function WorkspaceScope({ state }: { state: SessionState }) {
  const live = useLiveStore();
  const cache = useQueryClient();
  const { remember } = useFirstWords();
  // The initializer keeps the services the same object across renders. A new object would end and
  // restart the subscriptions in Workspace, whose effect depends on its members. What the closures
  // capture is therefore what the first render saw.
  const [services] = useState(() => {
    const readSessions = async (): Promise<readonly LocalSession[]> => {
      try {
        // A read already in flight is shared, so a cancellation meant for that read fails this
        // await too, though nothing is wrong with the sessions. The catch then asks again and gets
        // the newer read.
        return await cache.fetchQuery(localSessionsQuery(live));
      } catch (error) {
        // Somebody else has them read anew.
        if (error instanceof CancelledError) return readSessions();
        // Real failures are not retried here; the caller gets them.
        throw error;
      }
    };
    return createWorkspaceServices({
      readSessions,
      knownSessions: {
        // Looks only at what is cached and starts no read, so it gives undefined until a first
        // read has succeeded.
        current: () => cache.getQueryData(localSessionsQuery(live).queryKey),
        subscribe: (listener) =>
          cache.getQueryCache().subscribe(({ type, query }) => {
            // The subscription hears of every query in the cache, hence the filter. Only the first
            // part of the key is compared, and a query is also "updated" when a fetch merely
            // starts, so the listener may run without new sessions.
            if (type === 'updated' && query.queryKey[0] === LOCAL_SESSIONS_KEY[0]) listener();
          }),
      },
      live,
      refreshSessions: () => rereadLocalSessions(cache),
      // Goes through the store at the moment of the call, so the answer stays current although the
      // services are made once.
      isAtWork: (sessionID) => isAtWork(threadOf(live.state.live, sessionID)),
      rememberFirstWords: remember,
      // Returns before the patch is done. A failure doesn't reach the caller; patchThreads is
      // given the title to report it with.
      joinGroup(sessionID, groupId) {
        const failure = { title: 'Не удалось положить чат в группу' };
        void patchThreads(cache, { ids: [sessionID], patch: { group_id: groupId }, failure });
      },
      presetOf: (chat) => presetOfChat(cache, chat),
    });
  });
  return (
    <WorkspaceProvider value={services}>
      <Workspace state={state} />
      <SpiritLayer />
    </WorkspaceProvider>
  );
}

/** The main screen of a signed-in person. */
function Workspace({ state }: { state: SessionState }) {
  const workspace = useWorkspace();
  const { open, actions, start, skills, connectors, questions, requests, followDeletions } = workspace;
  const engine = useSelected(start, (state) => state.engine);
  const stall = engineStall(engine);
  // A chat that is still opening takes precedence over the one shown: with chat A on screen and B
  // opening, the sidebar already marks B.
  const activeId = useSelected(open, ({ chat, opening }) => opening || sidebarActiveId(chat));
  const isOpen = useSelected(open, ({ chat }) => chat !== null);
  const newChatWaits = useSelected(workspace.unsent.newChat, ({ waits }) => waits);
  const isTemporary = useSelected(open, ({ chat }) => chat?.temporary ?? false);

  // The dependencies are members of the services, which don't change while the workspace is
  // mounted, so this runs once per mount.
  useEffect(() => {
    const { chat } = bridge();
    // Each call subscribes at once and returns the function that undoes it. Whatever is added here
    // must return one too, since the cleanup calls them all.
    const ends = [
      chat.onEngineStateChanged(start.takeEngine),
      chat.onTaskOpen(start.openClickedTask),
      start.watchCatalog(),
      skills.followChoices(),
      followSignIns(connectors),
      keepTurnActivity(),
      requests.follow(),
      followDeletions(),
    ];
    // Comes after the subscriptions, so that changes caused by the bootstrap already find their
    // listeners.
    void start.bootstrap();
    return () => {
      for (const end of ends) end();
    };
  }, [start, skills, connectors, requests, followDeletions]);
  useSelectConversation();
  useCopyPassages();
  useNotices(start);
  useBrowserAgentMode(open);
  const runningTurns = useLive(countRunningTurns);
  // An update that waits is installed once no turn runs.
  useEffect(() => bridge().update.reportTurns(runningTurns), [runningTurns]);

  // One reading serves two places: the mark in the account menu and the settings, which refresh it
  // once the news has been seen, so both change together.
  const news = useAboutNews(usePerson()?.id ?? null);
  const openPreset = usePresetOpener();

  // The node is laid out beside the main pane; the rest goes to the chat panel's context.
  const { node: aside, ...panel } = useSidePanelOfChat();
  // The sidebar and the search palette both open through this, so a summoned dashboard is
  // cancelled first whichever of them is used.
  const openTarget = (target: OpenTarget) => {
    panel.dashboards.cancelSummon();
    actions.openTarget(target);
  };

  // useRowMenuEnv and useCover are called while this JSX is built, which makes them hooks of
  // Workspace itself. They see the contexts above it, not the providers opened here, and must not
  // be moved under a condition.
  return (
    <ChatPanelProvider value={panel}>
      <RowMenuEnvContext value={useRowMenuEnv()}>
        <WorkspaceLayout
          sidebar={
            <Sidebar
              activeId={activeId}
              engine={engine}
              onOpen={openTarget}
              newChatWaits={newChatWaits}
              onNewChat={actions.newChatHere}
              onOpenPreset={openPreset}
              onNewChatIn={actions.newChatIn}
              onActiveGone={workspace.leaveDeletedChat}
              footer={
                <SidebarFooter
                  engine={engine}
                  account={<AccountMenu serverOrigin={state.serverOrigin} hasNews={news.hasNews} />}
                />
              }
            />
          }
          onOpenSettings={openSettings}
          onNewChat={actions.newChatHere}
          onNewTemporaryChat={actions.newTemporaryChat}
          aside={aside}
          asideMaximized={panel.side.maximized}
          cover={useCover()}
        >
          {isOpen && stall !== null && <EngineStallBanner message={stall} onEngine={start.takeEngine} />}
          <MainPane />
          <QuestionDialog questions={questions} />
          <ShortcutsDialog />
          <WorkspaceSettings state={state} aboutHasNews={news.hasNews} onAboutSeen={news.refresh} />
          <WorkspaceBugReport />
          <SearchPalette engineReady={engine.status === 'ready'} onOpen={openTarget} onNewChat={actions.newChatWith} />
          {isTemporary && <TemporaryFrame />}
        </WorkspaceLayout>
      </RowMenuEnvContext>
    </ChatPanelProvider>
  );
}

/** What menus of chats that needn't be open can do with them. */
function useRowMenuEnv(): RowMenuEnv {
  const workspace = useWorkspace();
  const live = useLiveStore();
  // Memoized so that a render of Workspace doesn't by itself hand the context a new value and
  // render every row menu that reads it.
  return useMemo(
    () => ({
      fork: workspace.actions.forkRow,
      composeMarkdown({ id, title, local }) {
        // Asked when the text is composed, not when the menu is drawn, as a turn may have ended in
        // between.
        const running = isAtWork(threadOf(live.state.live, id));
        // A chat without a local session has no directory: it is passed as an empty string with
        // readOnly true.
        return chatMarkdown(workspace, { id, directory: local?.directory ?? '', readOnly: !local, title, running });
      },
    }),
    [workspace, live],
  );
}

/** What the person has to decide before something goes on. */
function QuestionDialog({ questions }: { questions: Questions }) {
  const asked = useSelected(questions, (state) => state.asked);
  if (!asked) return null;
  // The answer is kept out of the rest, which is spread as props of the dialog.
  const { answer, ...question } = asked;
  return (
    <ConfirmDialog
      {...question}
      busy={false}
      onConfirm={() => answer(true)}
      onCancel={() => answer(false)}
      returnFocus={focusComposer}
    />
  );
}
