/*
 * Shows a drawing in a scrollable stage, with buttons for its size and dragging to move it. The
 * zoom state holds the level and the point that should stay in place; buttons use the centre, the
 * wheel uses the pointer. A new level reaches the styles as `--zoom`, and `useSteadyPlace` then
 * corrects the scroll position before the browser paints. The SVG markup is put into the page by
 * hand, apart from React's rendering, so zooming doesn't build it again.
 */
import Maximize from 'lucide-react/icons/maximize';
import ZoomIn from 'lucide-react/icons/zoom-in';
import ZoomOut from 'lucide-react/icons/zoom-out';
import {
  type CSSProperties,
  type PointerEvent,
  type ReactNode,
  type RefObject,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { Button } from '../../kit/button.tsx';
import type { Drawing } from './draw-diagram.ts';

const ZOOM_STEP = 1.25;
/**
 * Both bounds can be reached exactly, as the level is clamped: from 0.512 a step down would give
 * 0.4096 and ends at 0.5.
 */
const LEAST_ZOOM = 0.5;
const MOST_ZOOM = 16;

interface Zoom {
  readonly level: number;
  /** What stays in its place, as shares of the stage. */
  readonly around: readonly [x: number, y: number];
}

const CENTRE = [0.5, 0.5] as const;
const FITTED: Zoom = { level: 1, around: CENTRE };

interface DiagramStageProps {
  readonly drawing: Drawing;
  /** Fills the window; there the wheel changes the size. */
  readonly whole?: boolean;
  /** Stands over the drawing, beside the buttons that change its size. */
  readonly bar: (zoomButtons: ReactNode) => ReactNode;
}

/** A drawing that can be moved and made larger. */
export function DiagramStage({ drawing, whole = false, bar }: DiagramStageProps) {
  const stage = useRef<HTMLDivElement>(null);
  const [zoom, setZoom] = useState(FITTED);
  // Works from the level at the time of the update, so several quick turns of the wheel add up
  // instead of overwriting each other.
  const change = (factor: number, around: Zoom['around'] = CENTRE) =>
    setZoom(({ level }) => ({ level: Math.min(MOST_ZOOM, Math.max(LEAST_ZOOM, level * factor)), around }));
  useSteadyPlace(stage, zoom);
  // Turning down (positive) divides by 1.25, turning up multiplies, and a purely sideways turn
  // gives the factor 1. Without `whole` there is no listener, and the wheel goes on scrolling the
  // page.
  useWheel(whole ? stage : null, (turn, around) => change(ZOOM_STEP ** -Math.sign(turn), around));

  const size = { '--width': drawing.width, '--height': drawing.height, '--zoom': zoom.level } as CSSProperties;
  return (
    <>
      {bar(
        <>
          <ZoomButton
            name="Уменьшить"
            icon={ZoomOut}
            off={zoom.level <= LEAST_ZOOM}
            onClick={() => change(1 / ZOOM_STEP)}
          />
          <ZoomButton name="Увеличить" icon={ZoomIn} off={zoom.level >= MOST_ZOOM} onClick={() => change(ZOOM_STEP)} />
          <ZoomButton name="Вписать" icon={Maximize} off={zoom.level === 1} onClick={() => setZoom(FITTED)} />
        </>,
      )}
      <div
        ref={stage}
        data-whole={whole || undefined}
        // The arrow keys move it.
        tabIndex={whole ? 0 : undefined}
        onPointerDown={drag}
        className="answer-diagram-stage"
        style={size}
      >
        <Picture svg={drawing.svg} />
      </div>
    </>
  );
}

function Picture({ svg }: { readonly svg: string }) {
  const place = useRef<HTMLDivElement>(null);
  // Runs before the paint, so the markup is never seen without the changes below.
  useLayoutEffect(() => {
    if (!place.current) return;
    place.current.innerHTML = svg;
    const drawing = place.current.querySelector('svg');
    // An inline maximum width would keep the drawing from growing with the zoom.
    drawing?.style.removeProperty('max-width');
    // It stands in an image already.
    drawing?.setAttribute('aria-hidden', 'true');
    // They would lead away from the page.
    for (const link of place.current.querySelectorAll('a')) link.replaceWith(...link.childNodes);
  }, [svg]);
  return <div ref={place} role="img" aria-label="Схема" />;
}

interface ZoomButtonProps {
  readonly name: string;
  readonly icon: typeof ZoomIn;
  readonly off: boolean;
  readonly onClick: () => void;
}

/**
 * The name serves as both tooltip and accessible name, since the button shows only an icon.
 */
function ZoomButton({ name, icon: Icon, ...press }: ZoomButtonProps) {
  return (
    <Button size="icon" title={name} aria-label={name} {...press}>
      <Icon aria-hidden="true" size={16} />
    </Button>
  );
}

/** Whatever the person looks at stays where it is while the drawing changes its size. */
function useSteadyPlace(stage: RefObject<HTMLDivElement | null>, { level, around: [x, y] }: Zoom): void {
  const before = useRef(level);
  useLayoutEffect(() => {
    const view = stage.current;
    // How much larger the drawing is than at the last run. It is 1 on the first run and at a
    // bound, where nothing may scroll.
    const growth = level / before.current;
    before.current = level;
    if (!view || growth === 1) return;
    const [left, top] = [x * view.clientWidth, y * view.clientHeight];
    // Assumes that the content grows in proportion to the level. Example: in a view 800 wide,
    // unscrolled, a step from 1 to 1.25 around the centre scrolls to (0 + 400) × 1.25 − 400 = 100.
    view.scrollTo((view.scrollLeft + left) * growth - left, (view.scrollTop + top) * growth - top);
  }, [stage, level, x, y]);
}

/** React's own listener can't keep the page from scrolling. */
function useWheel(
  stage: RefObject<HTMLDivElement | null> | null,
  onTurn: (turn: number, around: Zoom['around']) => void,
): void {
  const latest = useRef(onTurn);
  // Lets the listener, which is added once for a stage, call the function of the latest render.
  latest.current = onTurn;
  useEffect(() => {
    const view = stage?.current;
    if (!view) return;
    const turn = (event: WheelEvent) => {
      event.preventDefault();
      const { left, top, width, height } = view.getBoundingClientRect();
      latest.current(event.deltaY, [(event.clientX - left) / width, (event.clientY - top) / height]);
    };
    // Must not be passive, or `preventDefault` would have no effect.
    view.addEventListener('wheel', turn, { passive: false });
    return () => view.removeEventListener('wheel', turn);
  }, [stage]);
}

function drag(press: PointerEvent<HTMLDivElement>): void {
  if (press.button !== 0) return;
  const view = press.currentTarget;
  const { scrollLeft, scrollTop } = view;
  // Measured from where the press began, not from the last move, so no error builds up. Moving 30
  // to the right scrolls 30 to the left, and the drawing follows the pointer.
  const move = ({ clientX, clientY }: globalThis.PointerEvent) =>
    view.scrollTo(scrollLeft + press.clientX - clientX, scrollTop + press.clientY - clientY);
  const end = () => {
    view.removeEventListener('pointermove', move);
    view.removeEventListener('lostpointercapture', end);
  };
  // With the capture, moves keep arriving when the pointer leaves the stage. Losing it, by release
  // or cancellation, ends the drag and removes both listeners.
  view.setPointerCapture(press.pointerId);
  view.addEventListener('pointermove', move);
  view.addEventListener('lostpointercapture', end);
}
