/*
 * Shows one tooltip for a whole area of rows, drawn beside an invisible element that is laid over
 * the measured spot. Listeners on the area find the element under the pointer, and a timer turns
 * it into a hint once the pointer has rested there. While the hint is shown, changes to the
 * element's description or hint text measure it again. Pressing, dragging, opening a context menu
 * or typing hides it.
 */
import { type RefObject, useEffect, useState } from 'react';
import { Tooltip, TooltipContent, TooltipTrigger } from '../../kit/tooltip.tsx';

const TITLE_HINT_DELAY_MS = 500;
const MARK_HINT_DELAY_MS = 300;
const TITLE_HINT_GAP_PX = 8;

/**
 * `at` is in viewport coordinates, as getBoundingClientRect gives them, which is what the fixed
 * trigger element needs.
 */
interface ShownHint {
  readonly lines: readonly string[];
  readonly side: 'left' | 'right';
  readonly at: Pick<DOMRect, 'left' | 'top' | 'width' | 'height'>;
}

/** The one hint of all rows: the whole of a title that is cut off, and what the marks mean. */
export function RowHint({ area }: { readonly area: RefObject<HTMLElement | null> }) {
  const hint = useRowHint(area);
  if (!hint) return null;
  const { lines, side, at } = hint;
  return (
    <Tooltip open>
      <TooltipTrigger asChild>
        <span aria-hidden="true" style={at} className="pointer-events-none fixed" />
      </TooltipTrigger>
      <TooltipContent side={side} {...(side === 'right' && { sideOffset: TITLE_HINT_GAP_PX })}>
        {lines.map((line) => (
          <span key={line} className="line-clamp-10 wrap-anywhere">
            {line}
          </span>
        ))}
      </TooltipContent>
    </Tooltip>
  );
}

function useRowHint(area: RefObject<HTMLElement | null>): ShownHint | null {
  const [hint, setHint] = useState<ShownHint | null>(null);
  useEffect(() => {
    // The element the pointer rests on, kept even after the hint is hidden. So a hint dismissed by
    // a key or a press doesn't return until the pointer has gone to another element.
    let under: Element | null = null;
    let timer: ReturnType<typeof setTimeout> | undefined;
    /** The chat's state goes on changing under a pointer that rests. */
    const marks = new MutationObserver(() => setHint((shown) => shown && under && hintOf(under)));
    // Moving about within the same element neither restarts the delay nor hides the hint. For a
    // new one, the old timer and observer go first, so that a late hint can't appear for a row
    // already left.
    const rest = (element: Element | null) => {
      if (element === under) return;
      under = element;
      clearTimeout(timer);
      marks.disconnect();
      setHint(null);
      if (!element) return;
      marks.observe(element, { attributeFilter: ['aria-description', 'data-hint'] });
      const delay = element.hasAttribute('data-hint') ? MARK_HINT_DELAY_MS : TITLE_HINT_DELAY_MS;
      timer = setTimeout(() => setHint(hintOf(element)), delay);
    };
    const over = ({ target }: Event) => rest(target instanceof Element ? hinted(target) : null);
    const hide = () => {
      clearTimeout(timer);
      setHint(null);
    };
    const end = new AbortController();
    const listen = (type: string, listener: (event: Event) => void) =>
      area.current?.addEventListener(type, listener, { signal: end.signal, capture: true });
    listen('pointerover', over);
    // Without capture, unlike the others: pointerleave doesn't bubble, so this hears only the
    // pointer leaving the area itself, not each row inside it.
    area.current?.addEventListener('pointerleave', () => rest(null), end);
    for (const type of ['pointerdown', 'dragstart', 'dragend', 'contextmenu']) listen(type, hide);
    // Wherever the keyboard is: before the hint takes an Escape that is meant for something else.
    window.addEventListener('keydown', hide, { signal: end.signal, capture: true });
    // Aborting removes the listeners on the area and on the window together; the timer and the
    // observer have to be stopped separately.
    return () => {
      end.abort();
      clearTimeout(timer);
      marks.disconnect();
    };
  }, [area]);
  return hint;
}

/**
 * A mark with its own hint comes before the title of its row. Anywhere else in a row stands for
 * the title, and outside of rows there is null.
 */
function hinted(target: Element): Element | null {
  return target.closest('[data-hint]') ?? target.closest('[data-row]')?.querySelector('[data-session-id]') ?? null;
}

function hintOf(element: Element): ShownHint | null {
  if (!element.checkVisibility() || document.querySelector('[data-menu-open]')) return null;
  const { left, top, width, height, right } = element.getBoundingClientRect();
  const text = element.getAttribute('data-hint');
  if (text !== null) return { lines: [text], side: 'left', at: { left, top, width, height } };
  // The mark at the row's end gives way to the menu's button under the pointer.
  const lines = [element.scrollWidth > element.clientWidth && element.textContent, element.ariaDescription];
  // A title that fits gives false and a missing description gives null; both drop out. A title 240
  // wide in a box of 180, with no description, leaves one line.
  const told = lines.filter((line) => typeof line === 'string');
  if (told.length === 0) return null;
  // Beside the whole list, not over other rows.
  const edge = (element.closest('nav') ?? element.closest('[data-row]'))?.getBoundingClientRect().right ?? right;
  // The width is stretched to the list's edge so that the tooltip opens beyond it. With left 40,
  // right 200 and an edge at 280, it becomes 240.
  return { lines: told, side: 'right', at: { left, top, width: Math.max(edge, right) - left, height } };
}
