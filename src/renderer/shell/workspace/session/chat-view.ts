import type { RefObject } from 'react';
import type { SessionRef } from '../../../../shared/engine-session.ts';
import { createFileAttachmentAdapter } from '../../../composer/attachments/file-attachment-adapter.ts';
import { toast } from '../../../kit/toast-store.ts';
import { bridge, refusalOf } from '../../../page-bridge.ts';
import { presetTurnContext } from '../../../presets/preset-turn-context.ts';
import { rememberPresetChat } from '../../../sidebar/queries/preset-chats.ts';
import type { Question, Thread } from '../../../thread-runtime/thread.ts';
import { createThreadRuntime, type ThreadRuntime } from '../../../thread-runtime/thread-runtime.ts';
import { createOpencodeAdapter } from '../../../turn/following/opencode-adapter.ts';
import { userText } from '../../../turn/following/prompt-parts.ts';
import type { ActiveChat } from '../active-chat.ts';
import type { WorkspaceServices } from '../workspace-services.ts';
import { asLastShown, rememberShown } from './last-view.ts';

export interface ChatView {
  readonly runtime: ThreadRuntime;
  /** How many messages come before those that are there; null when it isn't known. */
  messagesBefore(): number | null;
  /** Gives the person a message back that the engine never got. */
  giveBack(message: Question, inPlace?: boolean): void;
  /** To be called when the view is there; what it gives, when it goes. */
  enter(): () => void;
}

/** The thread of one chat view; `latest` always holds the chat's newest record. */
export function createChatView(services: WorkspaceServices, latest: RefObject<ActiveChat>): ChatView {
  const { open, actions, start, skills, connectors, files, unsent, presetOf, chosenModel } = services;
  const { readOnly, prefill = '' } = latest.current;
  const { initial, earlier, before } = asLastShown(latest.current);
  const session = createSessionResolver(latest.current, actions.materialize);
  let isThere = false;
  /** Messages that only the thread shows, where they can be sent again. They go to the message field when the view goes. */
  const standing = new Map<string, { readonly message: Question; readonly forget: () => void }>();
  const forgetStanding = (message: Question) => {
    standing.get(keyOf(message))?.forget();
    standing.delete(keyOf(message));
  };

  function giveBack(message: Question, inPlace = false) {
    const { current: chat } = latest;
    const { composer } = runtime;
    const { text } = message;
    forgetStanding(message);
    unsent.noteReturned(chat, message);
    const isFree = composer.state.text === '' && composer.state.attachments.length === 0;
    // A view that was built for a refused message has its text already.
    const isShown = text !== '' && composer.state.text === text;
    if (!isThere) unsent.bringBack(chat, message);
    else if (!inPlace && (isFree || isShown)) fillComposer(message);
    else standing.set(keyOf(message), { message, forget: unsent.keepUntilSent(chat, message) });
  }

  function fillComposer({ text, attachments = [] }: Question) {
    runtime.composer.setText(text);
    for (const attachment of attachments) runtime.composer.add(attachment).catch(console.error);
  }

  function giveStandingBack() {
    const { composer, thread } = runtime;
    const question = thread.state.messages.findLast(({ role }) => role === 'user');
    for (const { message } of standing.values()) {
      // The engine may have it after all, though its answer was lost.
      const arrived = question && userText(question.content) === message.text;
      const text = [composer.state.text, message.text].filter(Boolean).join('\n\n');
      if (!arrived) fillComposer({ ...message, text });
      forgetStanding(message);
    }
  }

  const attachments = createFileAttachmentAdapter({
    files,
    capabilities: () => ({
      acceptsImage: start.state.models.find(({ id }) => id === chosenModel())?.acceptsImage ?? false,
    }),
    temporary: () => latest.current.temporary ?? false,
  });
  const adapter = createOpencodeAdapter({
    session: session.get,
    getModelId: chosenModel,
    documentsReady: attachments.waitFor,
    getSkillNames: () => skills.state.skills.map(({ name }) => name),
    workingDirectory: () => latest.current.workingDirectory,
    askFolderConsent: services.requests.folderConsent.ask,
    preset: () => presetTurnContext(presetOf(latest.current)?.document ?? null, connectors.state.views),
    keepUnsent(message, made) {
      const chat = latest.current;
      return unsent.keepUntilSent(made ? { ...chat, id: made.sessionID, draft: false } : chat, message);
    },
    onSent(sessionID, message) {
      forgetStanding(message);
      actions.rememberFirstText(sessionID, message.text);
      const { presetId, temporary } = latest.current;
      if (presetId !== undefined && !temporary) rememberPresetChat(sessionID, presetId);
    },
    onNotSent(message, { stopped, inPlace }) {
      giveBack(message, inPlace);
      if (stopped) void unmakeEmptyChat();
    },
    onSendFailedUnseen(message, reason) {
      const { current: chat } = latest;
      if (chat.temporary) return;
      unsent.bringBack(chat, message);
      const place = chat.draft ? 'в новом чате' : 'в своём чате';
      toast({
        variant: 'destructive',
        title: `Сообщение не отправлено и ждёт ${place}`,
        description: reason,
      });
    },
  });
  const runtime: ThreadRuntime = createThreadRuntime({
    initialMessages: initial,
    earlier,
    readOnly,
    edits: unsent.editsOf(latest.current),
    adapter: { ...adapter, onReset: giveStandingBack },
    attachments,
  });
  runtime.composer.setText(unsent.textOf(latest.current) || prefill);

  /** A chat that was made for a message which never got there is a draft again, and its session goes. */
  async function unmakeEmptyChat() {
    const { thread } = runtime;
    const made = await session.made();
    if (!made) return;
    await untilIdle(thread);
    const { messages } = thread.state;
    const history = await bridge().chat.loadMessages(made).catch(refusalOf);
    const { chat } = open.state;
    const isShown = isThere && chat?.id === made.sessionID && chat.viewKey !== undefined;
    // What stands in the thread only must stay there.
    const isUsed = thread.state.messages !== messages || standing.size > 0;
    if (!isShown || isUsed || !history.ok || history.value.length > 0) return;
    session.forget();
    open.replace({ ...chat, id: '', directory: '', draft: true });
    thread.reset([]);
    // A temporary one goes by itself.
    if (!chat.temporary) await bridge().chat.deleteSession(made).catch(refusalOf);
  }

  return {
    runtime,
    messagesBefore: before,
    giveBack,
    enter() {
      isThere = true;
      return () => {
        isThere = false;
        rememberShown(latest.current, runtime.thread.state.messages, before());
        for (const { message } of standing.values()) {
          unsent.bringBack(latest.current, message);
          forgetStanding(message);
        }
        const { composer } = runtime;
        if (!composer.state.sending) return;
        composer.cancel();
        toast({
          title: 'Сообщение ещё не отправлено',
          description: 'Его файлы ещё загружались. Оно ждёт вместе с ними в своём чате.',
        });
      };
    },
  };
}

const keyOf = ({ text, attachments = [] }: Question) => JSON.stringify([text, ...attachments.map(({ id }) => id)]);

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
