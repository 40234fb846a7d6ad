/*
 * Turns the dragging of a scrollbar thumb into scrolling of the current element. A single drag is
 * held as shared state: a press on a thumb starts it, moves write the scroll position, and
 * release, cancel, lost capture or a window blur ends it and calls `onEnd`. Positions are reckoned
 * from a fixed starting point, which `rebase` shifts when the content changes during the drag.
 */
import type { Travel } from './draw-thumbs.ts';
import { AXES, type Axis, scrollRange, type Thumbs } from './scroll-axis.ts';

const DRIFT_TOLERANCE_PX = 1.5;

interface Drag {
  readonly axis: Axis;
  readonly pointerId: number;
  /** Where pointer and content stood at the point from which the drag counts. */
  readonly fromPointer: number;
  readonly fromScroll: number;
  readonly range: number;
  readonly lastPointer: number;
  readonly written: number;
}

interface ThumbDragDeps {
  readonly thumbs: Thumbs;
  readonly current: () => Element | null;
  /** As last drawn. */
  readonly travel: (axis: Axis) => Travel;
  readonly onEnd: () => void;
  readonly signal: AbortSignal;
}

export interface ThumbDrag {
  readonly running: boolean;
  /** Goes on from the present place when the content has grown, shrunk or been scrolled by something else. */
  rebase(element: Element): void;
  end(): void;
}

export function createThumbDrag({ thumbs, current, travel, onEnd, signal }: ThumbDragDeps): ThumbDrag {
  let drag: Drag | null = null;

  const begin = (axis: Axis, event: PointerEvent) => {
    const element = current();
    if (event.button !== 0 || !element) return;
    const pointer = event[AXES[axis].pointer];
    const scroll = element[AXES[axis].position];
    const range = scrollRange(element, axis);
    drag = {
      axis,
      pointerId: event.pointerId,
      fromPointer: pointer,
      fromScroll: scroll,
      range,
      lastPointer: pointer,
      written: scroll,
    };
    thumbs[axis].setPointerCapture(event.pointerId);
    thumbs[axis].toggleAttribute('data-dragging', true);
  };

  const end = () => {
    if (!drag) return;
    const { axis, pointerId } = drag;
    // Cleared first, so that the `lostpointercapture` that follows the release finds no drag and
    // `onEnd` runs once.
    drag = null;
    if (thumbs[axis].hasPointerCapture(pointerId)) thumbs[axis].releasePointerCapture(pointerId);
    thumbs[axis].removeAttribute('data-dragging');
    onEnd();
  };

  const move = (event: PointerEvent) => {
    if (!drag) return;
    // No button is held any more, so the release went unnoticed and the drag ends here.
    if (event.buttons === 0) return end();
    const element = current();
    if (event.pointerId !== drag.pointerId || !element) return;
    const { axis, fromPointer, fromScroll } = drag;
    const { thumb, scroll } = travel(axis);
    const lastPointer = event[AXES[axis].pointer];
    // With 200 px of thumb travel for 1000 px of scroll, 30 px of pointer make 150 px. A thumb
    // without travel moves nothing, which also avoids dividing by zero.
    const moved = thumb > 0 ? ((lastPointer - fromPointer) * scroll) / thumb : 0;
    const written = Math.min(Math.max(fromScroll + moved, 0), scroll);
    drag = { ...drag, lastPointer, written };
    element[AXES[axis].position] = written;
  };

  for (const axis of ['vertical', 'horizontal'] as const) {
    const thumb = thumbs[axis];
    thumb.addEventListener('pointerdown', (event) => begin(axis, event), { signal });
    thumb.addEventListener('pointermove', move, { signal });
    for (const type of ['pointerup', 'pointercancel', 'lostpointercapture'] as const) {
      thumb.addEventListener(type, end, { signal });
    }
    // What lies below keeps its focus and its selection.
    for (const type of ['pointerdown', 'mousedown', 'click'] as const) {
      thumb.addEventListener(type, keepFromPage, { signal });
    }
  }
  addEventListener('blur', end, { signal });

  return {
    get running() {
      return drag !== null;
    },
    rebase(element) {
      if (!drag) return;
      const scroll = element[AXES[drag.axis].position];
      const range = scrollRange(element, drag.axis);
      // The browser may round what was written: 300.4 read back as 300 is within the tolerance. A
      // reading of 350, or a changed range, restarts the reckoning from the last pointer position,
      // so the next move doesn't jump back.
      if (range === drag.range && Math.abs(scroll - drag.written) <= DRIFT_TOLERANCE_PX) return;
      drag = { ...drag, fromPointer: drag.lastPointer, fromScroll: scroll, written: scroll, range };
    },
    end,
  };
}

/**
 * The thumb's own listeners still run after this, and capturing ones on the document have run
 * before it.
 */
function keepFromPage(event: Event): void {
  event.preventDefault();
  event.stopPropagation();
}
