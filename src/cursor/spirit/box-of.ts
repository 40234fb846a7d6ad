/** In the viewport of the page, also for what stands in a frame. */
export function boxOf(place: Element | Range): DOMRect {
  const box = place.getBoundingClientRect();
  return withFrames(box, 'startContainer' in place ? place.startContainer : place);
}

/** A box measured in the document of a node, as the whole page sees it. */
export function withFrames(box: DOMRect, node: Node): DOMRect {
  let view = node.ownerDocument?.defaultView;
  while (view && view !== window) {
    const frame = view.frameElement;
    if (!frame) break;
    const page = pageCorner(frame);
    box.x += page.x;
    box.y += page.y;
    view = frame.ownerDocument.defaultView;
  }
  return box;
}

/** What a press there meets, also within components and frames. */
export function elementAtPoint(x: number, y: number, root: Document | ShadowRoot = document): Element | null {
  const element = root.elementFromPoint(x, y);
  if (!element) return null;
  const { shadowRoot } = element;
  if (shadowRoot && root !== shadowRoot) return elementAtPoint(x, y, shadowRoot) ?? element;
  const inside = element.localName === 'iframe' ? (element as HTMLIFrameElement).contentDocument : null;
  if (!inside) return element;
  const page = pageCorner(element);
  return elementAtPoint(x - page.x, y - page.y, inside) ?? element;
}

/** Where the page of a frame begins, in the viewport around it. */
export function pageCorner(frame: Element): { readonly x: number; readonly y: number } {
  const { left, top } = frame.getBoundingClientRect();
  const { paddingLeft, paddingTop } = getComputedStyle(frame);
  return {
    x: left + frame.clientLeft + Number.parseFloat(paddingLeft),
    y: top + frame.clientTop + Number.parseFloat(paddingTop),
  };
}
