/*
 * Draws a focusable separator and turns drags and key presses on it into clamped widths. It holds
 * no width of its own: the parent gets each new value through onResize and passes it back as
 * `width`. onResized follows when a change is final, which makes it the place to store the width.
 * Both callbacks get whole pixels within `bounds`.
 */
import { type KeyboardEvent, type PointerEvent, useRef, useState } from 'react';
import { clampWidth, type WidthBounds } from './panel-widths.ts';

const KEY_STEP = 16;

interface ResizableHandleProps {
  readonly label: string;
  /** Where the panel that it resizes stands. */
  readonly panel: 'left' | 'right';
  readonly width: number;
  readonly bounds: WidthBounds;
  /** Called all the time while it is dragged. */
  readonly onResize: (width: number) => void;
  /** The person has let go. */
  readonly onResized: (width: number) => void;
  readonly onDoubleClick?: () => void;
}

/** The line between two panels, by which the person sets the width of one; the other takes up the change. */
export function ResizableHandle({
  label,
  panel,
  width,
  bounds,
  onResize,
  onResized,
  onDoubleClick,
}: ResizableHandleProps) {
  const [hovered, setHovered] = useState(false);
  const [dragged, setDragged] = useState(false);
  // `from` and `before` stay fixed during a drag, so each move is counted from its start and
  // clamping adds up no error.
  const drag = useRef({ from: 0, before: width, now: width });
  // Moving right widens a panel at the left and narrows one at the right.
  const growth = panel === 'left' ? 1 : -1;

  const grab = ({ button, currentTarget, pointerId, clientX }: PointerEvent) => {
    if (button !== 0) return;
    // Capture keeps the moves coming when the pointer leaves the thin line; losing it ends the
    // drag.
    currentTarget.setPointerCapture(pointerId);
    drag.current = { from: clientX, before: width, now: width };
    setDragged(true);
  };
  const move = ({ clientX }: PointerEvent) => {
    if (!dragged) return;
    const { from, before } = drag.current;
    // A right panel of 608 grabbed at 832 and moved to 740 becomes 608 - (740 - 832) = 700.
    drag.current.now = clampWidth(before + growth * (clientX - from), bounds);
    onResize(drag.current.now);
  };
  const letGo = () => {
    setDragged(false);
    const { before, now } = drag.current;
    // A click without a change reports nothing, so a default width is not stored as a chosen one.
    if (now !== before) onResized(now);
  };

  const press = (event: KeyboardEvent) => {
    const wanted = {
      ArrowLeft: width - growth * KEY_STEP,
      ArrowRight: width + growth * KEY_STEP,
      Home: bounds.min,
      End: bounds.max,
    }[event.key];
    if (wanted === undefined) return;
    event.preventDefault();
    onResize(clampWidth(wanted, bounds));
    // A key press has no letting go, so each one is final at once.
    onResized(clampWidth(wanted, bounds));
  };

  return (
    <hr
      tabIndex={0}
      aria-label={label}
      aria-orientation="vertical"
      aria-valuenow={width}
      aria-valuemin={bounds.min}
      aria-valuemax={bounds.max}
      data-slot="resizable-handle"
      data-separator={dragged ? 'active' : hovered ? 'hover' : 'inactive'}
      onPointerEnter={() => setHovered(true)}
      onPointerLeave={() => setHovered(false)}
      onPointerDown={grab}
      onPointerMove={move}
      onLostPointerCapture={letGo}
      // The focus stays where one types.
      onMouseDown={(event) => event.preventDefault()}
      onDoubleClick={onDoubleClick}
      onKeyDown={press}
      className="relative z-10 m-0 h-auto w-px shrink-0 cursor-col-resize touch-none border-0 bg-border transition-colors before:absolute before:inset-y-0 before:-inset-x-[1.5px] data-[separator=active]:bg-field-border data-[separator=hover]:bg-field-border"
    />
  );
}
