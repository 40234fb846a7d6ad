import type { RefObject } from 'react';
import type { SessionRef } from '../../../../shared/engine-session.ts';
import { createFileAttachmentAdapter } from '../../../composer/attachments/file-attachment-adapter.ts';
import { toast } from '../../../kit/toast-store.ts';
import { bridge, refusalOf } from '../../../page-bridge.ts';
import { presetTurnContext } from '../../../presets/preset-turn-context.ts';
import { rememberPresetChat } from '../../../sidebar/queries/preset-chats.ts';
import type { Thread } from '../../../thread-runtime/thread.ts';
import { createThreadRuntime, type ThreadRuntime } from '../../../thread-runtime/thread-runtime.ts';
import { createOpencodeAdapter } from '../../../turn/following/opencode-adapter.ts';
import { readEarlierVariants } from '../../../turn/messages/read-variants.ts';
import { type ActiveChat, sessionIdOf, viewIdentity } from '../active-chat.ts';
import type { WorkspaceServices } from '../workspace-services.ts';
import { chosenModel } from '../workspace-start.ts';
import { asLastShown, rememberShown } from './last-view.ts';

/** Whoever has gone on to something else sees it late. */
const UNSEEN_FAILURE_MS = 30_000;

export interface ChatView {
  readonly runtime: ThreadRuntime;
  /** To be called when the view is there; what it gives, when it goes. */
  enter(): () => void;
  /** The person has gone on to another chat while a message waited here until it could be sent. */
  tellLeftWaiting(): void;
}

/** The thread of one chat view; `latest` always holds the chat's newest record. */
export function createChatView(services: WorkspaceServices, latest: RefObject<ActiveChat>): ChatView {
  const { open, actions, start, skills, connectors, files, unsent, presetOf, threadSource } = services;
  const { initial, earlier } = asLastShown(latest.current);
  /** What was open last with this chat: a message may leave once the person has gone on to another. */
  let shown = open.state;
  const getModelId = () => chosenModel(shown.modelId, start.state);
  const session = createSessionResolver(latest.current, (viewKey) =>
    actions.materialize(viewKey, { ...shown, modelId: getModelId() }),
  );
  let isThere = false;

  const attachments = createFileAttachmentAdapter({
    files,
    capabilities: () => ({
      acceptsImage: start.state.models.find(({ id }) => id === getModelId())?.acceptsImage ?? false,
    }),
    temporary: () => latest.current.temporary ?? false,
  });
  const adapter = createOpencodeAdapter({
    session: session.get,
    getModelId,
    documentsReady: attachments.waitFor,
    getSkillNames: () => skills.state.skills.map(({ name }) => name),
    workingDirectory: () => latest.current.workingDirectory,
    askFolderConsent: services.requests.folderConsent.ask,
    preset: () => presetTurnContext(presetOf(latest.current)?.document ?? null, connectors.state.views),
    keeper: {
      leave(message, made) {
        const chat = latest.current;
        unsent.leave(made ? { ...chat, id: made.sessionID, draft: false } : chat, message);
      },
      arrived: unsent.arrived,
      comeBack: unsent.comeBack,
    },
    onSent(sessionID, message) {
      actions.rememberFirstText(sessionID, message.text);
      const { presetId, temporary } = latest.current;
      if (presetId !== undefined && !temporary) rememberPresetChat(sessionID, presetId);
    },
    onStopped: () => void unmakeEmptyChat(),
    onFailedUnseen: (reason, made) => tellUnsent(made?.sessionID ?? null, reason),
  });
  const runtime: ThreadRuntime = createThreadRuntime({
    initialMessages: initial,
    earlier,
    readOnly: latest.current.readOnly,
    chatName: () => sessionIdOf(latest.current) ?? '',
    field: unsent.fieldOf(latest.current),
    edits: unsent.editsOf(latest.current, initial),
    adapter: { ...adapter, onReset: unsent.threadReset, earlierVariants },
    attachments,
  });

  async function* earlierVariants() {
    const made = await session.made();
    if (made && !latest.current.readOnly) yield* readEarlierVariants(made.sessionID);
  }

  /** The session is null when the message waits in a chat that isn't made yet. */
  function tellUnsent(sessionID: string | null, reason?: string) {
    const { current: chat } = latest;
    if (chat.temporary) return;
    const place = chat.draft && sessionID === null ? 'в новом чате' : 'в своём чате';
    const notice = toast({
      variant: 'destructive',
      title: `Сообщение не отправлено и ждёт ${place}`,
      ...(reason && { description: reason }),
      duration: UNSEEN_FAILURE_MS,
      ...(sessionID !== null && {
        action: { label: 'Открыть чат', onClick: () => void start.openChat(sessionID) },
      }),
    });
    const end = open.subscribe(() => {
      if (sessionIdOf(open.state.chat) !== sessionID) return;
      notice.dismiss();
      end();
    });
    setTimeout(end, UNSEEN_FAILURE_MS);
  }

  /** A chat that was made for a message which never got there is a draft again, and its session goes. */
  async function unmakeEmptyChat() {
    const { thread } = runtime;
    const made = await session.made();
    if (!made) return;
    await untilIdle(thread);
    const { messages } = thread.state;
    const { chat: chats, browser } = bridge();
    const history = await chats.loadMessages(made).catch(refusalOf);
    const pages = await browser.thread(made.sessionID).catch(() => null);
    const { chat } = open.state;
    const isShown = isThere && chat?.id === made.sessionID && chat.viewKey !== undefined;
    // What stands in the thread only must stay there.
    const isUsed =
      thread.state.messages !== messages || unsent.hasRefused(latest.current) || (pages?.tabs.length ?? 0) > 0;
    if (!isShown || isUsed || !history.ok || history.value.length > 0) return;
    session.forget();
    open.replace({ ...chat, id: '', directory: '', draft: true });
    thread.reset([]);
    // A temporary one goes by itself.
    if (!chat.temporary) await chats.deleteSession(made).catch(refusalOf);
  }

  return {
    runtime,
    tellLeftWaiting: () => tellUnsent(sessionIdOf(latest.current)),
    enter() {
      isThere = true;
      const identity = viewIdentity(latest.current);
      const follow = () => {
        const { chat } = open.state;
        if (chat && viewIdentity(chat) === identity) shown = open.state;
      };
      follow();
      const end = open.subscribe(follow);
      threadSource.current = session.get;
      return () => {
        end();
        if (threadSource.current === session.get) threadSource.current = null;
        isThere = false;
        rememberShown(latest.current, runtime.thread.newest());
        const { composer, thread } = runtime;
        const { sending } = composer.state;
        composer.letGo();
        thread.dispose();
        // The next view of the same chat was built without that message.
        const sessionID = sessionIdOf(latest.current);
        if (sending && sessionID !== null && sessionID === sessionIdOf(open.state.chat)) void actions.reopenActive();
      };
    },
  };
}

/**
 * Gives the engine session of one chat. That of a draft is made when it is first needed, once for all who ask meanwhile; a
 * failure is tried again by the next.
 */
function createSessionResolver(chat: ActiveChat, materialize: (viewKey: string) => Promise<SessionRef>) {
  const { id, directory, draft, viewKey = '' } = chat;
  let session: Promise<SessionRef> | null = draft ? null : Promise.resolve({ sessionID: id, directory });
  return {
    get() {
      session ??= materialize(viewKey).catch((error: unknown) => {
        session = null;
        throw error;
      });
      return session;
    },
    /** Null when there is none. */
    made: async () => session?.catch(() => null) ?? null,
    forget() {
      session = null;
    },
  };
}

function untilIdle(thread: Thread): Promise<void> {
  return new Promise((resolve) => {
    const look = () => {
      if (thread.state.running) return;
      stop();
      resolve();
    };
    const stop = thread.subscribe(look);
    look();
  });
}
