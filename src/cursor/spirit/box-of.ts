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
    const around = frame.getBoundingClientRect();
    box.x += around.left + frame.clientLeft;
    box.y += around.top + frame.clientTop;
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
  const { left, top } = element.getBoundingClientRect();
  return elementAtPoint(x - left - element.clientLeft, y - top - element.clientTop, inside) ?? element;
}
