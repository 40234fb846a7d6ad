/*
 * Sums up folded rows in a single mark. The kinds of all rows are gathered into a set, and the
 * first entry of a list ordered by urgency that occurs in it is shown with its label as a hint.
 */
import TriangleAlert from 'lucide-react/icons/triangle-alert';
import { mergeClasses } from '../../kit/merge-classes.ts';
import { Hint } from '../../kit/tooltip.tsx';
import type { SidebarRow } from '../rows/sidebar-row.ts';
import { type StatusKind, useStatusKinds } from './row-kinds.ts';

/**
 * The label serves both as the hint's text and as the name read out for the mark, which is
 * otherwise only a colour or an icon.
 */
interface Mark {
  readonly kind: StatusKind;
  readonly label: string;
  /** Of the dot; null is a warning sign. */
  readonly dot: string | null;
}

/** The most pressing first. */
const MARKS: readonly Mark[] = [
  { kind: 'error', label: 'В этой группе чат ждёт вас', dot: null },
  { kind: 'awaiting', label: 'В этой группе чат ждёт вас', dot: 'bg-attention' },
  { kind: 'running', label: 'В этой группе ассистент работает', dot: 'animate-breathe bg-muted-foreground' },
  { kind: 'ready', label: 'В этой группе есть новый ответ', dot: 'bg-news' },
];

interface RolledUpStatusProps {
  readonly rows: readonly SidebarRow[];
  readonly activeId: string | null;
}

/** The one thing to know of rows that are folded away. */
export function RolledUpStatus({ rows, activeId }: RolledUpStatusProps) {
  const kinds = new Set(useStatusKinds(rows, activeId));
  // The order of the marks decides, not that of the rows: with one chat ready and another running,
  // the running mark is shown.
  const mark = MARKS.find(({ kind }) => kinds.has(kind));
  // Idle has no entry among the marks, so rows that are all idle, or no rows, draw nothing.
  if (!mark) return null;
  const { label, dot } = mark;
  return (
    <Hint side="right" text={label}>
      <span
        role="img"
        aria-label={label}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: its hint opens for the keyboard, too
        tabIndex={0}
        className="flex size-6 shrink-0 items-center justify-center rounded-control -outline-offset-2"
      >
        {dot ? (
          <span className={mergeClasses('size-2 rounded-full', dot)} />
        ) : (
          <TriangleAlert size={14} className="text-destructive" />
        )}
      </span>
    </Hint>
  );
}
