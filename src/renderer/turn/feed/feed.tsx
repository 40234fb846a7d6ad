import { useMemo, useRef, useState } from 'react';
import type { ComposerSkill } from '../../composer/skills/composer-skill.ts';
import type { ConnectorView } from '../../connectors/connector-view.ts';
import { useThread } from '../../thread-runtime/use-thread.ts';
import { useFollowedEnd } from '../scrolling/use-followed-end.ts';
import { parseDocumentTitles, threadDocumentTitles } from '../steps/document-titles.ts';
import { createStretchCutter } from './cut-stretches.ts';
import { FeedStretch } from './feed-stretch.tsx';
import { type LiveTurn, NOTHING_LIVE } from './live-turn.ts';

/** As many stretches fill the highest window. */
const SEEN_FIRST = 2;

interface FeedProps {
  readonly connectors: readonly ConnectorView[];
  readonly skills: readonly ComposerSkill[];
  readonly live: LiveTurn;
}

/** All messages of a chat. */
export function Feed({ connectors, skills, live }: FeedProps) {
  const messages = useThread((state) => state.messages);
  const running = useThread((state) => state.running);
  const [cut] = useState(createStretchCutter);
  const stretches = cut(messages);
  const titles = useMemo(() => threadDocumentTitles(stretches), [stretches]);
  const documents = useMemo(() => parseDocumentTitles(titles), [titles]);
  const feed = useRef<HTMLDivElement>(null);
  useFollowedEnd(feed);

  return (
    <div
      ref={feed}
      data-feed=""
      data-running={running || undefined}
      role="log"
      aria-label="Переписка"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it
      tabIndex={0}
      // With the focus it stands above the fades, which would cover its ring. A `:has()` around all messages would cost
      // time with each streamed word.
      className="group/feed relative min-h-0 flex-1 scroll-py-6 overflow-y-auto px-4 -outline-offset-2 not-data-ringed:outline-none focus-visible:data-ringed:z-10"
      // The browser would draw it for whoever presses a key to scroll after a click here, too.
      onFocus={({ currentTarget }) =>
        currentTarget.toggleAttribute('data-ringed', currentTarget.matches(':focus-visible'))
      }
    >
      <div className="mx-auto max-w-column py-6">
        {stretches.map((stretch, index) => (
          <FeedStretch
            // biome-ignore lint/suspicious/noArrayIndexKey: messages never change their places
            key={index}
            messages={stretch}
            before={stretches[index - 1]?.at(-1)?.id ?? ''}
            atOnce={index >= stretches.length - SEEN_FIRST}
            skills={skills}
            connectors={connectors}
            documents={documents}
            live={stretch.at(-1)?.status?.type === 'running' ? live : NOTHING_LIVE}
          />
        ))}
      </div>
    </div>
  );
}
