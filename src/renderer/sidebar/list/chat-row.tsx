import CircleQuestionMark from 'lucide-react/icons/circle-question-mark';
import Globe from 'lucide-react/icons/globe';
import Hand from 'lucide-react/icons/hand';
import TriangleAlert from 'lucide-react/icons/triangle-alert';
import { memo, type PointerEvent } from 'react';
import { mergeClasses } from '../../kit/merge-classes.ts';
import { useLiveView } from '../../live/live-provider.tsx';
import { type OpenTarget, openTargetOf, type SidebarRow } from '../rows/sidebar-row.ts';
import { type RowStatus, rowStatus, statusLabel } from './row-status.ts';

interface ChatRowProps {
  readonly row: SidebarRow;
  readonly open: boolean;
  /** Tab enters the list here. */
  readonly entry: boolean;
  readonly onOpen: (target: OpenTarget) => void;
  readonly onReach: (id: string) => void;
}

export const ChatRow = memo(function ChatRow({ row, open, entry, onOpen, onReach }: ChatRowProps) {
  const status = rowStatus({ live: useLiveView(row.id), serverUnread: row.serverUnread, open });
  return (
    <li>
      <button
        type="button"
        data-session-id={row.id}
        aria-current={open || undefined}
        tabIndex={entry ? 0 : -1}
        onClick={() => onOpen(openTargetOf(row))}
        onFocus={() => onReach(row.id)}
        className="flex h-8 w-full items-center gap-2 rounded-control px-2.5 text-left text-small -outline-offset-2 hover:bg-border/50 aria-current:bg-border aria-current:font-medium"
      >
        <span onPointerEnter={tellWhole} className="flex-1 truncate">
          {row.title}
        </span>
        <StatusMark status={status} />
      </button>
    </li>
  );
});

/** A title that is cut off can be read by resting on it. */
function tellWhole({ currentTarget }: PointerEvent<HTMLElement>): void {
  const { scrollWidth, clientWidth, textContent } = currentTarget;
  currentTarget.title = scrollWidth > clientWidth ? textContent : '';
}

const SIZE = 14;

/** Nothing while there is nothing to tell. */
export function StatusMark({ status }: { status: RowStatus }) {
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
    case 'idle':
      return null;
  }
}

function Dot({ className }: { className: string }) {
  return <span className={mergeClasses('size-2 rounded-full', className)} />;
}
