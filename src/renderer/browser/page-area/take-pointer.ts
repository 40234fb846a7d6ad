import type { HeldKeys, ViewPoint, WebInput } from '../../../platform/messages/web-view.ts';

type PointerType = Extract<WebInput, { kind: 'pointer' }>['type'];
type DragType = Extract<WebInput, { kind: 'files' }>['type'];

const POINTER_TYPES: Readonly<Record<string, PointerType>> = {
  mousedown: 'down',
  mousemove: 'move',
  mouseup: 'up',
  mouseleave: 'leave',
};
const DRAG_TYPES: Readonly<Record<string, DragType>> = {
  dragenter: 'enter',
  dragover: 'over',
  dragleave: 'leave',
  drop: 'drop',
};

export const heldKeys = ({ altKey, ctrlKey, metaKey, shiftKey }: MouseEvent | KeyboardEvent): HeldKeys => ({
  alt: altKey,
  control: ctrlKey,
  meta: metaKey,
  shift: shiftKey,
});

/**
 * Tells what the pointer does in the area: in pixels from its corner, so that a click lands where it is seen. `isOurs`
 * takes presses for what is drawn over the page.
 */
export function takePointer(
  area: HTMLElement,
  add: (input: WebInput) => void,
  isOurs: (place: ViewPoint) => boolean,
  signal: AbortSignal,
): void {
  let taken = false;
  const placeOf = ({ clientX, clientY }: MouseEvent) => {
    const { left, top } = area.getBoundingClientRect();
    return { x: clientX - left, y: clientY - top };
  };
  const point = (event: MouseEvent) => {
    const type = POINTER_TYPES[event.type];
    // While a button is held, the area has the pointer wherever that is.
    if (!type || (type === 'leave' && event.buttons !== 0)) return;
    const place = placeOf(event);
    if (type === 'down') taken = isOurs(place);
    if (taken && type !== 'move') return;
    const { button, buttons, detail: clicks } = event;
    add({ kind: 'pointer', type, ...place, ...heldKeys(event), button, buttons, clicks });
  };
  for (const type of Object.keys(POINTER_TYPES)) area.addEventListener(type, point as EventListener, { signal });
  area.addEventListener('pointerdown', ({ pointerId }) => area.setPointerCapture(pointerId), { signal });
  const roll = (event: WheelEvent) => {
    event.preventDefault();
    const { deltaX, deltaY } = event;
    add({ kind: 'wheel', ...placeOf(event), ...heldKeys(event), deltaX, deltaY });
  };
  area.addEventListener('wheel', roll, { signal, passive: false });

  const drag = (event: DragEvent) => {
    const type = DRAG_TYPES[event.type];
    if (!type || !event.dataTransfer?.types.includes('Files')) return;
    event.preventDefault();
    event.stopPropagation();
    event.dataTransfer.dropEffect = 'copy';
    // No page learns the paths: the main process adds them.
    add({ kind: 'files', type, ...placeOf(event), paths: [] });
  };
  for (const type of Object.keys(DRAG_TYPES)) area.addEventListener(type, drag as EventListener, { signal });
}
