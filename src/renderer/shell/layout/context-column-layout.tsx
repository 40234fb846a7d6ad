/*
 * Measures the body of a chat and, by its width, places a column of fixed width at its right edge.
 * The width decides the mode, the margins that keep the chat clear of the column, and whether a
 * backdrop covers the chat. It is 0 until the layout effect has measured it; up to then no column
 * is rendered and no mode is told.
 */
import { type ReactNode, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { useKeyPress } from '../../kit/use-key-press.ts';
import { CONTEXT_COLUMN_WIDTH, type ColumnMode, chatInsets, columnMode } from './context-column.ts';

export interface ContextColumn {
  readonly node: ReactNode;
  /** The column is wanted. */
  readonly open: boolean;
  readonly onClose?: () => void;
  /** Learns how the column stands, or would stand. */
  readonly onMode?: (mode: ColumnMode) => void;
}

/** The body of a chat, with the column beside it or, where it is too narrow, over it. */
export function ContextColumnLayout({ column, children }: { column?: ContextColumn; children: ReactNode }) {
  const body = useRef<HTMLDivElement>(null);
  const [width, setWidth] = useState(0);
  const mode = columnMode(width);
  const shown = column?.open && width > 0 ? column : null;
  // A body of 1400 gives 156 at the left and 300 at the right, one of 1000 gives 0 and 300, and
  // one of 800 gives no margins, as the column then lies over the chat.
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

  // As an effect event it calls the latest `onMode`, yet a new callback alone triggers nothing. A
  // closed column is told its mode too.
  const tellMode = useEffectEvent(() => column?.onMode?.(columnMode(width)));
  useEffect(() => {
    if (width > 0) tellMode();
  }, [width]);

  return (
    <div ref={body} data-chat-body data-column-mode={mode} className="relative flex min-h-0 flex-1 flex-col">
      <div style={{ marginLeft: left, marginRight: right }} className="flex min-h-0 flex-1 flex-col">
        {children}
      </div>
      {shown && mode === 'sheet' && <Backdrop onClose={shown.onClose} />}
      {shown && (
        <div
          style={{ width: CONTEXT_COLUMN_WIDTH }}
          className={`absolute inset-y-0 right-0 overflow-hidden ${mode === 'sheet' ? 'z-20 bg-background shadow-floating' : ''}`}
        >
          {shown.node}
        </div>
      )}
    </div>
  );
}

function Backdrop({ onClose }: { onClose: (() => void) | undefined }) {
  useKeyPress((event) => {
    // An Escape that was already handled elsewhere is left alone.
    if (event.key !== 'Escape' || event.defaultPrevented || !onClose) return;
    event.preventDefault();
    onClose();
  });
  return <div aria-hidden="true" onClick={onClose} className="absolute inset-0 z-20 animate-appear bg-scrim" />;
}
