/** What the window draws over its panels: floating layers, dialogs, toasts, cover screens. */
const LAYERS = '[data-radix-popper-content-wrapper], [data-slot="dialog-overlay"], [data-slot="toast"], [data-overlay]';

type Rectangle = Pick<DOMRectReadOnly, 'x' | 'y' | 'width' | 'height'>;

/**
 * Whether something has to show where a native view lies over the page: the view covers all that the page draws.
 * `prepare` tells that this may be so in a moment.
 */
export function coverNeed(area: Rectangle, page: Document = document): 'cover' | 'prepare' | 'none' {
  if (page.querySelector('[data-separator="active"]')) return 'cover';
  for (const layer of page.querySelectorAll(LAYERS)) {
    if (overlap(layer.getBoundingClientRect(), area)) return 'cover';
  }
  return page.querySelector('[data-separator="hover"]') ? 'prepare' : 'none';
}

function overlap(a: Rectangle, b: Rectangle): boolean {
  return a.x < b.x + b.width && b.x < a.x + a.width && a.y < b.y + b.height && b.y < a.y + a.height;
}
