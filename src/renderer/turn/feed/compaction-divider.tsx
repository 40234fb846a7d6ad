/*
 * Draws a divider that marks compacted context and opens on the summary that took its place.
 */
import { useState } from 'react';
import { AnswerMarkdown } from '../../answer/answer-markdown.tsx';
import { Chevron } from './row-head.tsx';
import { TextAction } from './text-action.tsx';

/** Where the engine replaced what was said so far by its sum. */
export function CompactionDivider({ summary }: { summary: string }) {
  // Each divider keeps its own state and starts closed. The summary arrives whole, so its Markdown
  // is given a fixed complete status instead of the message's.
  const [open, setOpen] = useState(false);
  return (
    <div data-compaction-divider="">
      <div className="flex items-center gap-3 before:h-px before:flex-1 before:bg-border after:h-px after:flex-1 after:bg-border">
        <TextAction expanded={open} onClick={() => setOpen(!open)}>
          Контекст сжат
          <Chevron open={open} upright />
        </TextAction>
      </div>
      {open && (
        <div className="mt-3 rounded-card bg-muted/60 px-4 py-3 text-small text-muted-foreground">
          <AnswerMarkdown text={summary} running={false} status="complete" />
        </div>
      )}
    </div>
  );
}
