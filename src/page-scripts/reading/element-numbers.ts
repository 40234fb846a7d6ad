import { withoutFragment } from '../../shared/web-address.ts';

/** f: field, l: link, b: whatever else can be pressed, t: table or grid, r: row, c: cell. */
export type RefLetter = 'f' | 'l' | 'b' | 't' | 'r' | 'c';

/** The numbers by which the model knows the elements of a page. */
interface ElementNumbers {
  url: string;
  /** Its place in the history of the tab. */
  readonly entry: string | undefined;
  /** Tells whether numbers that were noted elsewhere are still those of this page. */
  readonly doc: string;
  readonly counts: Record<RefLetter, number>;
  readonly refs: WeakMap<Element, string>;
  readonly elements: Map<string, WeakRef<Element>>;
  /** The sign that stands for each look of a grid's cells. */
  readonly legend: Map<string, string>;
}

let current: ElementNumbers | null = null;

/** New ones when a site changes pages without loading. */
export function elementNumbers(): ElementNumbers {
  const url = withoutFragment(location.href);
  const entry = navigation.currentEntry?.key;
  // Many sites keep notes in the address of a page, some of them every second.
  if (current && current.entry === entry && pathOf(current.url) === pathOf(url)) current.url = url;
  if (current?.url !== url)
    current = {
      ...{ url, entry },
      doc: Array.from(crypto.getRandomValues(new Uint8Array(6)), (byte) => (byte % 36).toString(36)).join(''),
      counts: { f: 0, l: 0, b: 0, t: 0, r: 0, c: 0 },
      refs: new WeakMap(),
      elements: new Map(),
      legend: new Map(),
    };
  return current;
}

const pathOf = (url: string) => url.split('?', 1)[0];

/** An element keeps the first number it got. */
export function refOf(element: Element, letter: RefLetter): string {
  const { counts, refs, elements } = elementNumbers();
  const known = refs.get(element);
  if (known) return known;
  counts[letter] += 1;
  const ref = `${letter}${counts[letter]}`;
  refs.set(element, ref);
  elements.set(ref, new WeakRef(element));
  return ref;
}

export const peekRef = (element: Element) => elementNumbers().refs.get(element);

/** The element of a number, or the reason why there is none. */
export function elementOf(ref: string): Element | string {
  const held = elementNumbers().elements.get(ref);
  if (!held) return `номера ${ref} нет на этой странице`;
  const element = held.deref();
  return element?.isConnected ? element : `${ref} устарел: элемент исчез со страницы`;
}
