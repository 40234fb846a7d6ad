import type { MarkedElement } from '../commands/form-commands.ts';
import { parentOf } from '../seeing/seen-element.ts';

let marksGiven = 0;

/** For an element that the main process is to aim at next. */
export function markElement(element: Element): MarkedElement {
  marksGiven += 1;
  const pax = `t${marksGiven}`;
  element.setAttribute('data-pax-tmp', pax);
  return { pax };
}

/** The element of a mark; the frame around it where it stands in one. */
export function byPax(mark: string): Element | null {
  const element = markedElement(mark);
  return element && hostOf(element);
}

export function markedElement(mark: string): Element | null {
  const value = CSS.escape(mark);
  for (const element of markedElements(`[data-pax="${value}"], [data-pax-tmp="${value}"]`)) return element;
  return null;
}

/** By their marks: to look for each one alone would go through the page again and again. */
export function elementsByMark(): ReadonlyMap<string, Element> {
  const elements = new Map<string, Element>();
  for (const element of markedElements('[data-pax], [data-pax-tmp]'))
    for (const mark of [element.getAttribute('data-pax'), element.getAttribute('data-pax-tmp')])
      if (mark !== null && !elements.has(mark)) elements.set(mark, element);
  return elements;
}

/** In the page, in the components that it is built of, and in the frames of its own site. */
export function* markedElements(selector: string): Generator<Element> {
  const documents = [document];
  // Those of frames within frames join while it goes on.
  for (const searched of documents)
    for (const { contentDocument: inside } of searched.querySelectorAll('iframe')) if (inside) documents.push(inside);
  for (const searched of documents) yield* searched.querySelectorAll(selector);
  for (const searched of documents) yield* inComponents(searched, selector);
}

function* inComponents(root: Document | ShadowRoot, selector: string): Generator<Element> {
  for (const { shadowRoot } of root.querySelectorAll('*')) {
    if (!shadowRoot) continue;
    yield* shadowRoot.querySelectorAll(selector);
    yield* inComponents(shadowRoot, selector);
  }
}

/** What of the page's own document a person would point at. */
export function hostOf(element: Element): Element {
  const frame = element.ownerDocument === document ? null : element.ownerDocument.defaultView?.frameElement;
  return frame ? hostOf(frame) : element;
}

/** Also what stands in a component inside of it. */
export function holds(holder: Element, element: Element): boolean {
  for (let at: Element | null = element; at; at = parentOf(at)) if (at === holder) return true;
  return false;
}
