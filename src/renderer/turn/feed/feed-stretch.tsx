import { memo, useRef } from 'react';
import type { ComposerSkill } from '../../composer/skills/composer-skill.ts';
import type { ThreadMessage } from '../../thread-runtime/thread-message.ts';
import { MessageProvider } from '../../thread-runtime/use-thread.ts';
import { AssistantMessage } from '../rows/assistant-message.tsx';
import { UserMessage } from '../rows/user-message.tsx';
import { NOTHING_LIVE } from './live-turn.ts';
import { StretchStageContext, useStretchStage } from './stretch-stage.ts';
import type { TurnContext } from './use-turn-view.ts';

interface FeedStretchProps extends TurnContext {
  readonly messages: readonly ThreadMessage[];
  /** The id of the message before them; empty at the beginning. */
  readonly before: string;
  readonly skills: readonly ComposerSkill[];
  /** The person sees it first. */
  readonly atOnce: boolean;
}

/**
 * A few messages that follow each other. What is far from the view isn't laid out, though it can be found and jumped to.
 * The margin is for rings of focus.
 */
export const FeedStretch = memo(function FeedStretch({ messages, before, atOnce, live, ...context }: FeedStretchProps) {
  const place = useRef<HTMLDivElement>(null);
  const stage = useStretchStage(place, atOnce);
  return (
    <div
      ref={place}
      className="group/stretch [contain-intrinsic-height:auto_150rem] [content-visibility:auto] [overflow-clip-margin:0.75rem]"
    >
      <StretchStageContext value={stage}>
        {messages.map((message, index) => (
          <FeedMessage
            // Variants of a message take turns in one place, whose buttons keep the focus.
            key={messages[index - 1]?.id ?? before}
            message={message}
            live={message.status?.type === 'running' ? live : NOTHING_LIVE}
            {...context}
          />
        ))}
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
  return (
    <MessageProvider value={message}>
      <MessageBody role={message.role} {...context} />
    </MessageProvider>
  );
});

const MessageBody = memo(function MessageBody({ role, skills, ...context }: MessageBodyProps) {
  return role === 'user' ? <UserMessage skills={skills} /> : <AssistantMessage {...context} />;
});
