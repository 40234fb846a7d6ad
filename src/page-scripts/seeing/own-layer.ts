const OWN_LAYER = '#orvanta-panel-host, [data-orvanta-layer]';

/** What this program draws over a page: no reader takes it for the page's own. */
export const isOwnLayer = (element: Element) => element.matches(OWN_LAYER);

export const isInOwnLayer = (element: Element) => element.closest(OWN_LAYER) !== null;
