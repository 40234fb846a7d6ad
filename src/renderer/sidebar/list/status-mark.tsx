/*
 * Draws a row status as an image with a label, for places where an idle chat shows no mark. The
 * outer component settles whether there is a mark and names it; the inner one picks the icon or
 * dot. The label is made without a kind of permission, so it says only that one is awaited.
 */
import CircleQuestionMark from 'lucide-react/icons/circle-question-mark';
import Globe from 'lucide-react/icons/globe';
import Hand from 'lucide-react/icons/hand';
import TriangleAlert from 'lucide-react/icons/triangle-alert';
import { mergeClasses } from '../../kit/merge-classes.ts';
import { type RowStatus, statusLabel } from './row-status.ts';

const SIZE = 14;

/** Nothing while there is nothing to tell. */
export function StatusMark({ status }: { status: RowStatus }) {
  // Returning before the span matters: otherwise an idle chat would keep an empty box with a
  // title.
  if (status.kind === 'idle') return null;
  return (
    <span
      role="img"
      title={statusLabel(status)}
      data-status={status.kind}
      className="flex size-4 shrink-0 items-center justify-center"
    >
      <Glyph status={status} />
    </span>
  );
}

function Glyph({ status }: { status: RowStatus }) {
  switch (status.kind) {
    case 'error':
      return <TriangleAlert size={SIZE} className="text-destructive" />;
    case 'awaiting': {
      const Icon = status.reason === 'question' ? CircleQuestionMark : Hand;
      return <Icon size={SIZE} className="text-attention" />;
    }
    case 'running':
      if (status.browser && !status.retry)
        return <Globe size={SIZE} className="animate-breathe text-muted-foreground" />;
      return <Dot className={mergeClasses('animate-breathe', status.retry ? 'bg-attention' : 'bg-muted-foreground')} />;
    case 'ready':
      return <Dot className="bg-news" />;
    // StatusMark has returned by then; the case keeps the switch complete over all kinds.
    case 'idle':
      return null;
  }
}

function Dot({ className }: { className: string }) {
  return <span className={mergeClasses('size-2 rounded-full', className)} />;
}
