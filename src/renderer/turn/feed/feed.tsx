import { memo, type RefObject, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import type { ConnectorView } from '../../connectors/connector-list.ts';
import { focusComposer } from '../../kit/focus-composer.ts';
import { focusTaken } from '../../kit/focus-return.ts';
import { NearView } from '../../kit/use-seen.ts';
import type { ComposerSkill } from '../../skills/skill-mentions.ts';
import type { ThreadMessage } from '../../thread-runtime/thread-message.ts';
import { MessageProvider, useThread } from '../../thread-runtime/use-thread.ts';
import { parseDocumentTitles, threadDocumentTitles } from '../steps/document-titles.ts';
import { type LiveTurn, NOTHING_LIVE, type TurnContext } from '../view/use-turn-view.ts';
import { AssistantMessage } from './assistant-message.tsx';
import { useFollowedEnd } from './follow-end.ts';
import { MESSAGE_REM, MissingMessages } from './missing-messages.tsx';
import { createStretchCutter, type Stretch } from './stretch-cutter.ts';
import { StretchStageContext, useStretchStage } from './stretch-stage.ts';
import { UserMessage } from './user-message.tsx';

interface FeedProps {
  readonly connectors: readonly ConnectorView[];
  readonly skills: readonly ComposerSkill[];
  readonly live: LiveTurn;
  readonly readOnly: boolean;
}

/** All messages of a chat. */
export function Feed({ connectors, skills, live, readOnly }: FeedProps) {
  const messages = useThread((state) => state.messages);
  const running = useThread((state) => state.running);
  const [cut] = useState(createStretchCutter);
  const chapters = cut(messages);
  const titles = useMemo(
    () => threadDocumentTitles(chapters.flatMap(({ stretches }) => stretches.map((stretch) => stretch.messages))),
    [chapters],
  );
  const documents = useMemo(() => parseDocumentTitles(titles), [titles]);
  const feed = useRef<HTMLDivElement>(null);
  useFollowedEnd(feed);
  useNearChapters(feed);
  useEffect(() => {
    if (readOnly && !focusTaken()) focusComposer();
  }, [readOnly]);

  return (
    <div
      ref={feed}
      data-feed={readOnly ? 'read-only' : ''}
      data-running={running || undefined}
      role="log"
      aria-label="Переписка"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it
      tabIndex={0}
      // With the focus it stands above the fades, which would cover its ring. A `:has()` around all messages would cost
      // time with each streamed word.
      className="group/feed relative min-h-0 flex-1 scroll-py-6 overflow-y-auto px-4 -outline-offset-2 not-data-ringed:outline-none focus-visible:data-ringed:z-10"
      // The browser would draw it for whoever presses a key to scroll after a click here, too, and when the chat opens.
      onFocus={({ currentTarget, relatedTarget }) =>
        currentTarget.toggleAttribute('data-ringed', relatedTarget !== null && currentTarget.matches(':focus-visible'))
      }
    >
      <div className="mx-auto max-w-column py-6">
        <MissingMessages />
        {chapters.map((chapter) => (
          <FeedChapter
            key={chapter.key}
            stretches={chapter.stretches}
            skills={skills}
            connectors={connectors}
            documents={documents}
            live={runs(chapter.stretches.at(-1)) ? live : NOTHING_LIVE}
          />
        ))}
      </div>
    </div>
  );
}

const runs = (stretch: Stretch | undefined) => stretch?.messages.at(-1)?.status?.type === 'running';

interface FeedChapterProps extends TurnContext {
  readonly stretches: readonly Stretch[];
  readonly skills: readonly ComposerSkill[];
}

/** The browser looks in every frame for what it may leave out: with stretches in chapters, that is little. */
const FeedChapter = memo(function FeedChapter({ stretches, live, ...context }: FeedChapterProps) {
  const messages = stretches.reduce((count, stretch) => count + stretch.messages.length, 0);
  return (
    <div
      data-chapter=""
      className="group/chapter [overflow-clip-margin:0.75rem] not-last:not-data-near:[content-visibility:auto]"
      style={{ containIntrinsicHeight: `auto ${messages * MESSAGE_REM}rem` }}
    >
      {stretches.map((stretch) => (
        <FeedStretch key={stretch.key} stretch={stretch} live={runs(stretch) ? live : NOTHING_LIVE} {...context} />
      ))}
    </div>
  );
});

/** Left to itself, the browser takes one frame more to see that it may no longer leave a chapter out. */
function useNearChapters(feed: RefObject<HTMLElement | null>): void {
  useLayoutEffect(() => {
    const list = feed.current;
    const markNear = () => {
      // A search through all that the messages hold would take longer than the rest.
      for (const chapter of list?.firstElementChild?.children ?? []) {
        if (!chapter.hasAttribute('data-chapter')) continue;
        const { top, bottom } = chapter.getBoundingClientRect();
        chapter.toggleAttribute('data-near', bottom > -innerHeight && top < 2 * innerHeight);
      }
    };
    list?.addEventListener('scroll', markNear, { passive: true });
    return () => list?.removeEventListener('scroll', markNear);
  }, [feed]);
}

interface FeedStretchProps extends TurnContext {
  readonly stretch: Stretch;
  readonly skills: readonly ComposerSkill[];
}

/**
 * A few messages that follow each other. What is far from the view isn't laid out, though it can be found and jumped to.
 * The margin is for rings of focus.
 */
const FeedStretch = memo(function FeedStretch({ stretch, live, ...context }: FeedStretchProps) {
  const { messages, before, atOnce } = stretch;
  const place = useRef<HTMLDivElement>(null);
  const stage = useStretchStage(place, atOnce);
  return (
    <div
      ref={place}
      className="group/stretch [content-visibility:auto] [overflow-clip-margin:0.75rem]"
      style={{ containIntrinsicHeight: `auto ${messages.length * MESSAGE_REM}rem` }}
    >
      <StretchStageContext value={stage}>
        <NearView value={stage === 'whole'}>
          {messages.map((message, index) => (
            <FeedMessage
              // Variants of a message take turns in one place, whose buttons keep the focus.
              key={messages[index - 1]?.id ?? before}
              message={message}
              live={message.status?.type === 'running' ? live : NOTHING_LIVE}
              {...context}
            />
          ))}
        </NearView>
      </StretchStageContext>
    </div>
  );
});

interface MessageBodyProps extends TurnContext {
  readonly role: ThreadMessage['role'];
  readonly skills: readonly ComposerSkill[];
}

interface FeedMessageProps extends Omit<MessageBodyProps, 'role'> {
  readonly message: ThreadMessage;
}

const FeedMessage = memo(function FeedMessage({ message, ...context }: FeedMessageProps) {
  if (message.isTakenBack) return null;
  return (
    <MessageProvider value={message}>
      <MessageBody role={message.role} {...context} />
    </MessageProvider>
  );
});

const MessageBody = memo(function MessageBody({ role, skills, ...context }: MessageBodyProps) {
  return role === 'user' ? <UserMessage skills={skills} /> : <AssistantMessage {...context} />;
});
