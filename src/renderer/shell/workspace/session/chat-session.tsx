/*
 * Runs one view of a chat: it creates the thread runtime once, keeps it while the chat record
 * changes, and hands it to the feed, the header and the pickers through providers. Effects tie the
 * runtime to what outlives the view, such as unsent text, dictation and the report on the running
 * thread. Callbacks made once read the chat through a ref, so the effect that refreshes this ref
 * has to stay ahead of those that use it. Small components at the end subscribe to the workspace's
 * stores on their own and send changes back through its actions.
 */
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { focusInBrowserPanel } from '../../../browser/browser-panel-mark.ts';
import { useComposerSink } from '../../../composer/composer-sink.ts';
import { ModelPicker } from '../../../composer/model-picker/model-picker.tsx';
import { useConnect } from '../../../connectors/key/use-connect.tsx';
import { OpenArtifactContext } from '../../../dashboards/panel/artifact-card.tsx';
import { useArtifactShelf } from '../../../dashboards/panel/shelf.ts';
import { focusComposer } from '../../../kit/focus-composer.ts';
import { useLive } from '../../../live/live-provider.tsx';
import { threadOf } from '../../../live/live-state.ts';
import { usePendingDecision } from '../../../permissions/asked-requests.ts';
import { DecisionPlace } from '../../../permissions/decision-place.tsx';
import { PermissionModePicker } from '../../../permissions/permission-mode-picker.tsx';
import { PresetConnectionsProvider, usePresetConnections } from '../../../presets/use-preset-connections.ts';
import { openBugReport } from '../../../settings/bug-report/bug-report-opening.ts';
import { openSettings } from '../../../settings/settings-opening.ts';
import { useMenuCommand } from '../../../shortcuts/use-shortcut.ts';
import { useSelected } from '../../../state/observable.ts';
import type { ThreadRuntime } from '../../../thread-runtime/thread-runtime.ts';
import { ThreadRuntimeProvider } from '../../../thread-runtime/use-thread.ts';
import { ForkProvider } from '../../../turn/feed/message-actions.tsx';
import { useReadingPlace } from '../../../turn/feed/reading-place.ts';
import { subtaskLoader } from '../../../turn/step-cards/use-subtask-run.ts';
import { useBrowserLive } from '../../../turn/view/use-browser-live.ts';
import { ChatContextRing, ContextColumn } from '../../context/chat-context.tsx';
import type { ContextColumnState } from '../../context/use-context-column.ts';
import { engineStall } from '../../engine/engine-wording.ts';
import { type ActiveChat, sessionIdOf } from '../active-chat.ts';
import { useChatPanel } from '../chat-panel.tsx';
import { useChatPreset } from '../chat-preset.ts';
import { isContinued } from '../continued-chats.ts';
import type { OpenChat } from '../open-chat.ts';
import { storedModelName } from '../stored-model.ts';
import { useWorkspace } from '../workspace-services.ts';
import { chosenModel, isReady } from '../workspace-start.ts';
import { useRefreshAfterCompaction } from './catching-up/use-compaction.ts';
import { useEarlierMessages } from './catching-up/use-earlier-messages.ts';
import { useLateDashboards } from './catching-up/use-late-dashboards.ts';
import { useResumedTurn } from './catching-up/use-resumed-turn.ts';
import { useStaleThreadCatchUp } from './catching-up/use-stale-thread-catch-up.ts';
import { SessionHeader } from './chat-header.tsx';
import { createChatView } from './chat-view.ts';
import { FolderConsentDialog } from './folder-consent-dialog.tsx';
import { useMessageOpener } from './open-message.ts';
import { Thread } from './thread-view.tsx';

interface ChatSessionProps {
  readonly chat: ActiveChat;
  readonly title: string;
  readonly column: ContextColumnState;
}

/** One view of a chat. It goes on when the chat, so far a draft, becomes an engine session. */
export function ChatSession({ chat, title, column }: ChatSessionProps) {
  const workspace = useWorkspace();
  const { open, actions, start, skills, connectors, files, unsent, dictations, composerSink, messageOpener } =
    workspace;
  // What is created once below would otherwise keep the chat of the first render, for instance a
  // draft that has since become a session.
  const latest = useRef(chat);
  // Layout effects of one component run in the order they are written. This one comes first, so
  // that the ones below find the new chat in `latest`.
  useLayoutEffect(() => {
    latest.current = chat;
  }, [chat]);
  // The initialiser runs for the first render only, so a new `chat` record does not replace the
  // runtime or lose its messages. Another chat needs another mounted view.
  const [{ runtime, enter, tellLeftWaiting }] = useState(() => createChatView(workspace, latest));
  // The directory is read when a subtask is loaded, not here, so a folder changed in the meantime
  // is the one used.
  const [loadSubtask] = useState(() => subtaskLoader(() => latest.current.directory));
  const [dictation] = useState(() => dictations.of(() => latest.current));
  useEffect(() => {
    // A server that was out of order has said no, too.
    if (!dictations.state.canTranscribe) dictations.refresh().catch(() => {});
  }, [dictations]);
  useEffect(() => {
    files.refresh().catch(() => {});
  }, [files]);
  // Passed as the effect itself: a function that `enter` returns would run as the clean-up when
  // the view goes.
  useLayoutEffect(enter, [enter]);
  useLayoutEffect(() => unsent.hold(runtime, () => latest.current), [unsent, runtime]);
  // Runs at mount and again for each new chat record, not only when the id changes. Both calls
  // have to cope with a record that differs in some other field.
  useLayoutEffect(() => {
    unsent.chatChanged(chat);
    dictation.keepAnew();
  }, [unsent, dictation, chat]);

  // The turn is told apart by identity: while `chat.unfinished` stays the same object, it is not
  // resumed twice. An equal copy would count as another turn.
  useResumedTurn(runtime, chat.unfinished);
  useEarlierMessages(runtime);
  useStaleThreadCatchUp(runtime, chat, actions.reopenActive);
  useRefreshAfterCompaction(runtime, chat);
  useThreadReport(runtime, open);
  useLateDashboards(runtime, sessionIdOf(chat));

  const { readOnly, temporary = false } = chat;
  useComposerSink(composerSink, runtime, !readOnly && !temporary);
  const { side, dashboards, browser } = useChatPanel();
  useMessageOpener(messageOpener, runtime, chat, side.uncoverChat);
  useArtifactShelf(runtime, dashboards.setShelf, (id) => {
    // Whoever types in a page goes on there.
    if (!focusInBrowserPanel()) dashboards.open(id, side.showBeside);
  });
  // No folder is passed here, whereas the chip in the header hands over the one it was given. The
  // conditions differ too: a legacy chat has this command disabled.
  useMenuCommand('open-folder', () => void actions.changeFolder(), {
    enabled: !readOnly && !chat.legacy,
    inChat: true,
  });

  useReadingPlace(sessionIdOf(chat));
  // Null for a read-only chat even if it has an id, so the decision, the trouble and the browser
  // state below are not looked up for it. The reading place and the late dashboards go by the
  // chat's own id instead.
  const sessionID = readOnly ? null : sessionIdOf(chat);
  const decision = usePendingDecision(workspace.requests.asked, sessionID);
  // Not bound to a session, unlike `decision`. Either of the two makes `decisionPending` true.
  const asksAboutFolder = useSelected(workspace.requests.folderConsent, ({ asked }) => asked !== null);
  const trouble = useLive(({ live }) => (sessionID === null ? null : threadOf(live, sessionID).trouble));
  const { handover } = useBrowserLive(sessionID);
  const ready = useSelected(start, isReady);
  const seesPictures = useSeesPictures();
  // Matters only while `ready` is false: the placeholder asks for `ready` first, and the composer
  // is disabled by `ready` alone.
  const stalled = useSelected(start, ({ engine }) => engineStall(engine) !== null);
  const known = useSelected(skills, (state) => state);
  const views = useSelected(connectors, (state) => state.views);
  const canTranscribe = useSelected(dictations, (state) => state.canTranscribe);
  // The header gets the listed entry, as it needs its id to open the preset's screen; the thread
  // gets the document alone.
  const { listed } = useChatPreset(chat);
  const preset = listed?.document ?? null;
  // The hook returns its dialog instead of showing it, so `keyDialog` has to be rendered below.
  // `connect` also serves the preset's connections.
  const { connect, keyDialog } = useConnect(connectors, focusComposer);
  const presetConnections = usePresetConnections(preset, connectors, connect);

  // Null or undefined switches an ability off further down. A read-only chat gets neither forking
  // nor subtask loading, a temporary one loses forking only, and a draft has no way to open links
  // in the browser panel.
  return (
    <ThreadRuntimeProvider value={runtime}>
      <ForkProvider value={temporary || readOnly ? null : actions.forkFromMessage}>
        <PresetConnectionsProvider value={presetConnections}>
          <OpenArtifactContext value={dashboards.open}>
            <Thread
              header={<SessionHeader chat={chat} title={title} preset={listed} context={column.button} />}
              contextColumn={{
                node: <ContextColumn chat={chat} column={column} />,
                open: column.shown,
                onClose: column.close,
                onMode: column.setMode,
              }}
              modePicker={<ChatModePicker />}
              modelPicker={<ChatModelPicker />}
              contextRing={<ChatContextRing chat={chat} column={column} />}
              skills={known.skills}
              skillShelf={known.shelf}
              skillsEnabling={known.enabling}
              onEnableSkill={skills.enable}
              connectors={views}
              onOpenConnector={openConnector}
              onShowBrowserTab={browser?.showTab}
              onOpenLinkInOrvanta={chat.draft ? undefined : browser?.openLink}
              onReportProblem={openBugReport}
              canTranscribe={canTranscribe}
              dictation={dictation}
              onLeftWaiting={tellLeftWaiting}
              preset={preset}
              disabled={!ready}
              seesPictures={seesPictures}
              placeholder={ready ? 'Наберите / для навыков' : stalled ? 'Ассистент не запущен' : 'Запускаю ассистента…'}
              readOnly={readOnly}
              continued={isContinued(chat.id)}
              onContinueHere={actions.continueHere}
              temporary={temporary}
              loadSubtask={readOnly ? null : loadSubtask}
              trouble={trouble}
              decision={<ChatDecision sessionID={sessionID} directory={chat.directory} />}
              decisionPending={decision !== null || asksAboutFolder}
              decisionCall={decision?.callID ?? null}
              browserHandover={handover}
            />
          </OpenArtifactContext>
          {keyDialog}
        </PresetConnectionsProvider>
      </ForkProvider>
    </ThreadRuntimeProvider>
  );
}

/**
 * Kept outside the component, so it is the same function on each render. With null the connectors
 * tab is still asked for, just without a particular connector.
 */
const openConnector = (connectorId: string | null) => openSettings({ tab: 'connectors', connectorId });

/**
 * Two kinds of question share this place, and a pending decision goes first: if a request and a
 * folder consent wait together, the consent dialog appears only once the request is settled.
 */
function ChatDecision(place: { readonly sessionID: string | null; readonly directory: string }) {
  const { open, requests } = useWorkspace();
  const { browser } = useChatPanel();
  const mode = useSelected(open, (state) => state.mode);
  const isDeciding = usePendingDecision(requests.asked, place.sessionID) !== null;
  return (
    <>
      <DecisionPlace
        {...place}
        mode={mode}
        requests={requests}
        onShowBrowserTab={(tabId) => void browser?.showTab(tabId)}
      />
      {!isDeciding && <FolderConsentDialog folderConsent={requests.folderConsent} />}
    </>
  );
}

function ChatModePicker() {
  const { open, actions } = useWorkspace();
  const { mode, opening } = useSelected(open, (state) => state);
  // Disabled while `opening` is set, so the mode can't be changed through the picker in the middle
  // of an opening.
  return <PermissionModePicker value={mode} disabled={opening !== null} onChange={actions.changeMode} />;
}

function ChatModelPicker() {
  const { open, actions, start } = useWorkspace();
  const modelId = useSelected(open, (state) => state.modelId);
  const { models, catalog } = useSelected(start, (state) => state);
  // Without a chosen model this is falsy, and no stored name is looked up. With one, the name goes
  // along even if the catalog has no such model.
  const value = chosenModel(modelId, { models, catalog });
  return (
    <ModelPicker
      models={models}
      value={value}
      knownName={value && storedModelName(value)}
      status={catalog}
      onChange={actions.changeModel}
    />
  );
}

/** What isn't known yet of the chosen model says nothing against a picture. */
function useSeesPictures(): boolean {
  const { open, start } = useWorkspace();
  const modelId = useSelected(open, (state) => state.modelId);
  return useSelected(start, (state) => {
    const chosen = chosenModel(modelId, state);
    // Only an explicit false says no. A model missing from the list and one without `acceptsImage`
    // both end in undefined, which becomes true.
    return state.models.find(({ id }) => id === chosen)?.acceptsImage ?? true;
  });
}

/** Lets those who leave or reopen the chat know what is going on in it. */
function useThreadReport({ thread }: ThreadRuntime, { reportThread }: OpenChat): void {
  useEffect(() => {
    // `started` means that the thread has a message, whoever wrote it; an empty draft reports
    // false for both.
    const report = () => reportThread({ running: thread.state.running, started: thread.state.messages.length > 0 });
    // Tells the present state at once; the subscription below is for later changes.
    report();
    const stop = thread.subscribe(report);
    // Unsubscribes before the reset, so a late change in this thread can't overwrite it. When one
    // view replaces another, React runs this clean-up before the new view's effect, whose report
    // then stands.
    return () => {
      stop();
      reportThread({ running: false, started: false });
    };
  }, [thread, reportThread]);
}
