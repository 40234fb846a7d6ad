/*
 * Draws one chat: the messages, or a greeting while there are none, with the composer below them
 * in both cases. State comes from the thread store through selectors, so the components hand down
 * little more than single messages. The feed scrolls itself and draws each message by its role, a
 * person's as plain text and an answer's text parts as Markdown with a status line at the end.
 */
import { memo, useLayoutEffect, useRef } from 'react';
import { AnswerMarkdown } from '../answer/answer-markdown.tsx';
import { Composer2 } from '../composer/composer2.tsx';
import type { ThreadMessage } from '../thread-runtime/thread-message.ts';
import { useFollowedEnd } from '../thread-runtime/use-followed-end.ts';
import { useThread } from '../thread-runtime/use-thread.ts';
import { TurnStatusLine } from './feed/turn-status-line.tsx';

interface ThreadProps {
  /** There is nothing yet that could answer. */
  readonly disabled: boolean;
  readonly placeholder: string;
}

/** The view of one chat: its messages and the composer under them. */
export function Thread({ disabled, placeholder }: ThreadProps) {
  // Only the emptiness matters here; the list itself is read in Feed, which is mounted once there
  // is a first message.
  const empty = useThread(({ messages }) => messages.length === 0);
  return (
    <main className="relative flex min-h-0 flex-1 flex-col">
      <div className="pointer-events-none absolute inset-x-0 top-0 z-10 h-6 bg-linear-to-b from-background" />
      {empty ? <Welcome /> : <Feed />}
      <div className="relative shrink-0 px-4">
        <div className="pointer-events-none absolute inset-x-0 bottom-full h-6 bg-linear-to-t from-background" />
        <div className="mx-auto max-w-column">
          <Composer2 disabled={disabled} placeholder={placeholder} />
          <p className="py-2.5 text-center text-small text-muted-foreground">
            Модель может ошибаться — проверяйте важные ответы
          </p>
        </div>
      </div>
    </main>
  );
}

function Welcome() {
  return (
    <div className="flex min-h-0 flex-1 flex-col items-center justify-center px-4 text-center">
      <h1 className="text-greeting font-semibold tracking-tight">Чем помочь?</h1>
      <p className="mt-2 max-w-prose text-balance text-muted-foreground">
        Рабочий ассистент — документы, анализ, письма, планирование и рутина.
      </p>
    </div>
  );
}

function Feed() {
  const messages = useThread((state) => state.messages);
  const running = useThread((state) => state.running);
  const feed = useRef<HTMLDivElement>(null);
  // The layout effect below calls goToEnd before the browser paints, on mount and when the number
  // of messages changes. Text that grows within a message doesn't trigger it. As goToEnd is a
  // dependency too, a new function identity on a render would also scroll to the end.
  const { goToEnd } = useFollowedEnd(feed);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a message just sent is always shown
  useLayoutEffect(goToEnd, [messages.length, goToEnd]);

  return (
    <div
      ref={feed}
      data-feed
      role="log"
      aria-label="Переписка"
      aria-busy={running}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it
      tabIndex={0}
      className="min-h-0 flex-1 overflow-y-auto px-4 -outline-offset-2"
    >
      <div className="mx-auto flex max-w-column flex-col gap-7 pt-6 pb-10">
        {messages.map((message) =>
          message.role === 'user' ? (
            <UserMessage key={message.id} message={message} />
          ) : (
            <AssistantMessage key={message.id} message={message} />
          ),
        )}
      </div>
    </div>
  );
}

/**
 * Memoized by the message object: a change made inside the same object would not be drawn, so an
 * update has to arrive as a new one. Parts other than text leave nothing behind, and
 * whitespace-pre-wrap keeps the line breaks as typed.
 */
const UserMessage = memo(function UserMessage({ message }: { message: ThreadMessage }) {
  return (
    <article aria-label="Вы" data-user-message className="flex justify-end">
      <p
        data-find-text
        className="max-w-[80%] rounded-box rounded-br-control bg-muted px-4 py-2.5 text-answer whitespace-pre-wrap wrap-anywhere"
      >
        {message.content.map((part) => (part.type === 'text' ? part.text : ''))}
      </p>
    </article>
  );
});

const AssistantMessage = memo(function AssistantMessage({ message }: { message: ThreadMessage }) {
  // A message without a status counts as complete. Below, a text part is running only if it is the
  // last of all parts: with a text at 0 and a tool call at 1, the text no longer is, even while
  // the answer goes on.
  const status = message.status?.type ?? 'complete';
  return (
    <article aria-label="Ассистент" data-assistant-message className="px-1 text-answer">
      {message.content.map((part, index) =>
        part.type === 'text' ? (
          <AnswerMarkdown
            // biome-ignore lint/suspicious/noArrayIndexKey: parts only ever join at the end
            key={index}
            text={part.text}
            running={status === 'running' && index === message.content.length - 1}
            status={status}
          />
        ) : null,
      )}
      <TurnStatusLine message={message} />
    </article>
  );
});
