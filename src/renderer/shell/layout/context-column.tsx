import { type ReactNode, type RefObject, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { isChatCovered } from '../../cover/cover-store.ts';
import { focusOrigin, focusTaken } from '../../kit/focus-return.ts';
import { useKeyPress } from '../../kit/use-key-press.ts';

export type ColumnMode = 'beside' | 'squeeze' | 'sheet';

export interface ContextColumn {
  readonly node: ReactNode;
  /** The column is wanted. */
  readonly open: boolean;
  readonly onClose?: () => void;
  /** Learns how the column stands, or would stand. */
  readonly onMode?: (mode: ColumnMode) => void;
}

const CONTEXT_COLUMN_WIDTH = 300;

interface ContextColumnLayoutProps {
  readonly column?: ContextColumn | undefined;
  readonly children: ReactNode;
}

/** The body of a chat, with the column beside it or, where it is too narrow, over it. */
export function ContextColumnLayout({ column, children }: ContextColumnLayoutProps) {
  const body = useRef<HTMLDivElement>(null);
  const side = useRef<HTMLDivElement>(null);
  const [width, setWidth] = useState(0);
  const mode = columnMode(width);
  const shown = column?.open && width > 0 ? column : null;
  const covered = shown !== null && mode === 'sheet';
  const { left, right } = shown ? chatInsets(width) : { left: 0, right: 0 };

  useLayoutEffect(() => {
    const element = body.current;
    if (!element) return;
    const measure = () => setWidth(element.clientWidth);
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    return () => observer.disconnect();
  }, []);

  const tellMode = useEffectEvent(() => column?.onMode?.(columnMode(width)));
  // Before it is painted: another way of standing may be another answer to whether it is wanted.
  useLayoutEffect(() => {
    if (width > 0) tellMode();
  }, [width]);
  useFocusWithin(side, covered);

  return (
    <div
      ref={body}
      data-chat-body
      data-column-mode={mode}
      className="relative flex min-h-0 flex-1 flex-col group-data-under/main:hidden"
    >
      <div
        data-chat-column
        inert={covered}
        style={{ marginLeft: left, marginRight: right }}
        className="flex min-h-0 flex-1 flex-col"
      >
        {children}
      </div>
      {covered && <Backdrop onClose={shown.onClose} />}
      {shown && (
        <div
          ref={side}
          tabIndex={covered ? -1 : undefined}
          style={{ width: CONTEXT_COLUMN_WIDTH }}
          className={`absolute inset-y-0 right-0 overflow-hidden outline-none ${covered ? 'z-20 animate-appear bg-background shadow-floating [clip-path:inset(0_0_0_-4rem)]' : ''}`}
        >
          {shown.node}
        </div>
      )}
    </div>
  );
}

/** While the chat is covered, the focus is in what covers it; then it goes back to where it was. */
function useFocusWithin(place: RefObject<HTMLElement | null>, covered: boolean): void {
  useEffect(() => {
    if (!covered) return;
    const origin = focusOrigin();
    place.current?.focus();
    return () => {
      if (!focusTaken()) origin?.focus();
    };
  }, [place, covered]);
}

function Backdrop({ onClose }: { onClose: (() => void) | undefined }) {
  useKeyPress((event) => {
    if (event.key !== 'Escape' || event.defaultPrevented || isChatCovered() || !onClose) return;
    event.preventDefault();
    onClose();
  });
  return <div aria-hidden="true" onClick={onClose} className="absolute inset-0 z-20 animate-appear bg-scrim" />;
}

/** Widths of the chat body. */
const BESIDE_FROM = 1244;
const SHEET_BELOW = 920;

export function columnMode(bodyWidth: number): ColumnMode {
  if (bodyWidth >= BESIDE_FROM) return 'beside';
  return bodyWidth < SHEET_BELOW ? 'sheet' : 'squeeze';
}

/** What the chat leaves free for the column; in wide windows also at the left, so that it stays in the middle. */
export function chatInsets(bodyWidth: number): { readonly left: number; readonly right: number } {
  const mode = columnMode(bodyWidth);
  return {
    left: mode === 'beside' ? Math.min(CONTEXT_COLUMN_WIDTH, bodyWidth - BESIDE_FROM) : 0,
    right: mode === 'sheet' ? 0 : CONTEXT_COLUMN_WIDTH,
  };
}
