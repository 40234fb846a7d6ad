import { type ReactNode, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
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

/** The body of a chat, with the column beside it or, where it is too narrow, over it. */
export function ContextColumnLayout({ column, children }: { column?: ContextColumn; children: ReactNode }) {
  const body = useRef<HTMLDivElement>(null);
  const [width, setWidth] = useState(0);
  const mode = columnMode(width);
  const shown = column?.open && width > 0 ? column : null;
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
    if (event.key !== 'Escape' || event.defaultPrevented || !onClose) return;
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
