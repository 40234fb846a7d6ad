import { isInOwnLayer } from '../seeing/own-layer.ts';

/** Marks that this program writes into pages. */
const OWN_MARKS = new Set([
  'data-spirit',
  'data-pax',
  'data-pax-tmp',
  'data-pcand',
  'data-pfc',
  'data-orvanta-mark',
  'data-orvanta-why',
]);

/** Tells of whatever the page changes in itself, until the function that is returned is called. */
export function onPageStir(notify: () => void): () => void {
  const observer = new MutationObserver((changes) => {
    if (changes.some(isOfPage)) notify();
  });
  observer.observe(document, { subtree: true, childList: true, characterData: true, attributes: true });
  return () => observer.disconnect();
}

function isOfPage({ target, type, attributeName, addedNodes, removedNodes }: MutationRecord): boolean {
  if (attributeName && OWN_MARKS.has(attributeName)) return false;
  // The cursor comes and goes.
  if (type === 'childList' && [...addedNodes, ...removedNodes].every(isOwn)) return false;
  const element = target.nodeType === Node.ELEMENT_NODE ? (target as Element) : target.parentElement;
  return !element || !isInOwnLayer(element);
}

const isOwn = (node: Node) => node.nodeType === Node.ELEMENT_NODE && isInOwnLayer(node as Element);

const CHECK_MS = 50;

/** Waits until the page has rested for so long, at most `cap`; true: it hasn't. */
export function untilQuiet(quiet: number, cap: number): Promise<boolean> {
  const start = performance.now();
  let last = start;
  const stop = onPageStir(() => {
    last = performance.now();
  });
  return new Promise((resolve) => {
    const check = () => {
      const now = performance.now();
      const isBusy = now - last < quiet;
      if (isBusy && now - start < cap) {
        setTimeout(check, CHECK_MS);
        return;
      }
      stop();
      resolve(isBusy);
    };
    check();
  });
}
