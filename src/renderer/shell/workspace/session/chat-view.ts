import type { RefObject } from 'react';
import type { SessionRef } from '../../../../shared/chat-session.ts';
import { toast } from '../../../kit/toast-store.ts';
import { bridge, refusalOf } from '../../../page-bridge.ts';
import { presetTurnContext } from '../../../presets/preset-turn-context.ts';
import type { Thread } from '../../../thread-runtime/thread.ts';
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
  /** Gives the person the text of a message back that the engine never got. */
  giveBack(text: string, inPlace?: boolean): void;
  /** To be called when the view is there; what it gives, when it goes. */
  enter(): () => void;
}

/** The thread of one chat view; `latest` always holds the chat's newest record. */
export function createChatView(services: WorkspaceServices, latest: RefObject<ActiveChat>): ChatView {
  const { open, actions, skills, connectors, unsent, presetOf, chosenModel } = services;
  const { readOnly, prefill = '' } = latest.current;
  const { initial, earlier, before } = asLastShown(latest.current);
  const session = createSessionResolver(latest.current, actions.materialize);
  let isThere = false;
  /** Texts that only the thread shows, where they can be sent again. They go to the message field when the view goes. */
  const standing = new Map<string, () => void>();
  const forgetStanding = (text: string) => {
    standing.get(text)?.();
    standing.delete(text);
  };

  function giveBack(text: string, inPlace = false) {
    const { current: chat } = latest;
    const { composer } = runtime;
    forgetStanding(text);
    unsent.noteReturned(chat, text);
    if (!isThere) unsent.bringBack(chat, text);
    else if (!inPlace && composer.state.text === '') composer.setText(text);
    else if (inPlace || composer.state.text !== text) standing.set(text, unsent.keepUntilSent(chat, text));
  }

  function giveStandingBack() {
    const { composer, thread } = runtime;
    const question = thread.state.messages.findLast(({ role }) => role === 'user');
    for (const text of standing.keys()) {
      // The engine may have it after all, though its answer was lost.
      const arrived = question && userText(question.content) === text;
      if (!arrived) composer.setText([composer.state.text, text].filter(Boolean).join('\n\n'));
      forgetStanding(text);
    }
  }

  const adapter = createOpencodeAdapter({
    session: session.get,
    getModelId: chosenModel,
    getSkillNames: () => skills.state.skills.map(({ name }) => name),
    workingDirectory: () => latest.current.workingDirectory,
    preset: () => presetTurnContext(presetOf(latest.current)?.document ?? null, connectors.state.views),
    keepText(text, made) {
      const chat = latest.current;
      return unsent.keepUntilSent(made ? { ...chat, id: made.sessionID, draft: false } : chat, text);
    },
    onSent(sessionID, text) {
      forgetStanding(text);
      actions.rememberFirstText(sessionID, text);
    },
    onNotSent(text, { stopped, inPlace }) {
      giveBack(text, inPlace);
      if (stopped) void unmakeEmptyChat();
    },
    onSendFailedUnseen(text, reason) {
      const { current: chat } = latest;
      if (chat.temporary) return;
      unsent.bringBack(chat, text);
      const place = chat.draft ? 'в новом чате' : 'в своём чате';
      toast({
        variant: 'destructive',
        title: `Сообщение не отправлено, его текст ждёт ${place}`,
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
        for (const text of standing.keys()) {
          unsent.bringBack(latest.current, text);
          forgetStanding(text);
        }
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
