/*
 * Decides whether a scroll of an element comes from the person's own input. Capturing listeners on
 * the document keep two pieces of shared state: a timed gesture from wheel, touch or keys, and a
 * press that becomes a drag once the pointer has moved far enough. The returned function checks
 * the press first, then the gesture. A yes from the gesture makes that element its owner, so
 * asking changes the state.
 */
import { type Axis, hasRoom } from './scroll-axis.ts';

const WHEEL_INTENT_MS = 250;
const KEY_INTENT_MS = 400;
const TOUCH_INTENT_MS = 1500;
const DRAG_THRESHOLD_PX = 4;
const EDITABLE = 'input, textarea, select';

const SCROLL_KEYS: Readonly<Record<string, Axis>> = {
  ArrowUp: 'vertical',
  ArrowDown: 'vertical',
  ArrowLeft: 'horizontal',
  ArrowRight: 'horizontal',
  PageUp: 'vertical',
  PageDown: 'vertical',
  Home: 'vertical',
  End: 'vertical',
  ' ': 'vertical',
};

/** Turns of the wheel, keys or touches that follow one another. */
interface Gesture {
  readonly origin: Node;
  readonly until: number;
  readonly axis: Axis | null;
  /** What it scrolls: once known, nothing around that takes its place. */
  readonly owner: Element | null;
}

interface Press {
  readonly origin: Node;
  readonly x: number;
  readonly y: number;
  readonly dragged: boolean;
}

interface ScrollIntentDeps {
  readonly isThumb: (node: Node) => boolean;
  /** The element whose thumbs show. */
  readonly current: () => Element | null;
  readonly signal: AbortSignal;
}

/** Tells whether it is the person, and not the program, who scrolls an element. */
export function watchScrollIntent({ isThumb, current, signal }: ScrollIntentDeps): (element: Element) => boolean {
  let gesture: Gesture | null = null;
  let press: Press | null = null;
  let lastPressed: Node = document.body;

  // A thumb stands for the element whose thumbs show, wherever it sits in the document; any other
  // origin counts for every element that contains it.
  const beganOn = (origin: Node, element: Element) =>
    isThumb(origin) ? element === current() : element.contains(origin);

  const beginGesture = (origin: Node, lasting: number, axis: Axis | null) => {
    const now = performance.now();
    // The owner is carried on only before the time is up and inside that owner: a wheel turn at
    // 1000 ms lasts until 1250, so one at 1200 goes on and moves the end to 1450.
    const goesOn = gesture !== null && now < gesture.until && gesture.owner?.contains(origin);
    gesture = { origin, until: now + lasting, axis, owner: goesOn ? (gesture?.owner ?? null) : null };
  };

  const claimedByGesture = (element: Element) => {
    if (!gesture || performance.now() >= gesture.until || !beganOn(gesture.origin, element)) return false;
    const { owner, axis } = gesture;
    // A connected owner yields only to itself or to what lies inside it. With no owner, or one
    // gone from the document, the element needs room along the axis; a touch names no axis and
    // skips that test.
    const claimed = owner?.isConnected ? owner.contains(element) : axis === null || hasRoom(element, axis);
    if (claimed) gesture = { ...gesture, owner: element };
    return claimed;
  };

  const listen = <Type extends keyof DocumentEventMap>(type: Type, listener: (event: DocumentEventMap[Type]) => void) =>
    document.addEventListener(type, listener, { capture: true, passive: true, signal });

  listen('wheel', (event) => {
    const sideways = event.shiftKey || Math.abs(event.deltaX) > Math.abs(event.deltaY);
    beginGesture(nodeOf(event), WHEEL_INTENT_MS, sideways ? 'horizontal' : 'vertical');
  });
  listen('touchmove', (event) => beginGesture(nodeOf(event), TOUCH_INTENT_MS, null));
  listen('keydown', (event) => {
    const axis = SCROLL_KEYS[event.key];
    const target = nodeOf(event);
    if (!axis || (event.key === ' ' && isEditable(target))) return;
    // With nothing focused, keys arrive at the body, so the node last pressed tells what they are
    // meant for.
    beginGesture(target === document.body ? lastPressed : target, KEY_INTENT_MS, axis);
  });

  listen('pointerdown', (event) => {
    const origin = nodeOf(event);
    press = { origin, x: event.clientX, y: event.clientY, dragged: false };
    if (!isThumb(origin)) lastPressed = origin;
  });
  listen('pointermove', ({ clientX, clientY }) => {
    if (!press || press.dragged) return;
    // 3 px across and 3 px down make about 4.2 px and so a drag, which stays one until the press
    // is forgotten.
    if (Math.hypot(clientX - press.x, clientY - press.y) >= DRAG_THRESHOLD_PX) press = { ...press, dragged: true };
  });
  const forgetPress = () => {
    press = null;
  };
  listen('pointerup', forgetPress);
  listen('pointercancel', forgetPress);
  addEventListener('blur', forgetPress, { signal });

  return (element) => (press?.dragged && beganOn(press.origin, element)) || claimedByGesture(element);
}

function nodeOf({ target }: Event): Node {
  return target instanceof Node ? target : document.body;
}

function isEditable(node: Node): boolean {
  return node instanceof HTMLElement && (node.isContentEditable || node.matches(EDITABLE));
}
