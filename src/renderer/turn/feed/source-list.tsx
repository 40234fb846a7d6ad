/*
 * Lists an answer's web pages under a heading that also names the list, the first five at once and
 * the rest after a press. That press goes one way: the button disappears with it, and focus moves
 * on to the first page it brought.
 */
import Globe from 'lucide-react/icons/globe';
import { useId, useState } from 'react';
import { ChatLink } from '../../answer/drawing/answer-link.tsx';
import { TextAction } from '../step-cards/row-head.tsx';
import type { WebSource } from '../view/web-sources.ts';

const SHOWN_AT_FIRST = 5;

/** The pages that an answer rests on. */
export function SourceList({ sources }: { sources: readonly WebSource[] }) {
  const [all, setAll] = useState(false);
  const title = useId();
  // Of 8 sources 3 are hidden and the slice ends at 5; after the press 0 are hidden and it ends at
  // 8. With 3 sources the maximum keeps this from becoming -2.
  const hidden = all ? 0 : Math.max(0, sources.length - SHOWN_AT_FIRST);
  // Comes after the hooks, which have to run in the same order at every render.
  if (sources.length === 0) return null;
  return (
    <div className="flex flex-col gap-1 text-small">
      <h2 id={title} className="font-medium text-muted-foreground">
        Источники
      </h2>
      <ul aria-labelledby={title} className="flex flex-col gap-1">
        {sources.slice(0, sources.length - hidden).map(({ url, title: name, host }, index) => (
          <li
            key={url}
            // The button that brought the rest is gone, and with it the focus.
            ref={all && index === SHOWN_AT_FIRST ? focusItsLink : undefined}
            className="flex items-center gap-2"
          >
            <Globe aria-hidden="true" size={15} className="shrink-0 text-muted-foreground" />
            <ChatLink
              href={url}
              title={url}
              className="min-w-0 truncate rounded-[0.25rem] underline-offset-4 hover:underline"
            >
              {name}
            </ChatLink>
            {host !== null && <span className="max-w-2/5 shrink-0 truncate text-muted-foreground">{host}</span>}
          </li>
        ))}
      </ul>
      {hidden > 0 && (
        <TextAction expanded={false} onClick={() => setAll(true)}>
          Показать ещё {hidden}
        </TextAction>
      )}
    </div>
  );
}

/**
 * Declared outside the component to stay the same ref between renders: a new function each time
 * would take the focus back again and again.
 */
const focusItsLink = (item: HTMLElement | null) => item?.querySelector('a')?.focus({ preventScroll: true });
