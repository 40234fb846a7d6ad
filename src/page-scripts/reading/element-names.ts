import { isRoute } from '../../shared/web-address.ts';
import { cleanText, renderedText, shortText } from '../seeing/clean-text.ts';
import { isSecretField } from '../seeing/secret-fields.ts';
import { namedBy } from '../seeing/seen-element.ts';
import { STRUCK } from '../seeing/seen-text.ts';
import { isEditable } from './element-kinds.ts';
import { seen } from './page-sight.ts';
import { firstLabel } from './shown-elements.ts';

const NAME_CHARS = 60;

/** What a person calls an element. `whole`: also from what isn't shown. */
export function nameOf(element: Element, whole = false): string {
  return shortText(longName(element, whole), NAME_CHARS);
}

function longName(element: Element, whole: boolean): string {
  const picture = element.localName === 'img' ? element : element.querySelector('img[alt], img[title]');
  return (
    labelOf(element) ||
    fieldLabel(element, whole) ||
    (isEditable(element) && isSecretField(element) ? '' : textOf(element, whole)) ||
    cleanText(picture?.getAttribute('alt') || picture?.getAttribute('title')) ||
    cleanText(element.getAttribute('title')) ||
    typedValue(element) ||
    cleanText(element.getAttribute('placeholder')) ||
    lastOfPath(element) ||
    (/^(?:img|svg)$/.test(element.localName) || element.querySelector('img, svg') ? 'картинка' : '…')
  );
}

/** The name that a page gives for screen readers. */
export function labelOf(element: Element): string {
  const label = cleanText(element.getAttribute('aria-label'));
  return label || cleanText(namedBy(element, 'aria-labelledby').map(shownText).join(' '));
}

function fieldLabel(element: Element, whole: boolean): string {
  // One that has left the page knows its label no more.
  const label = firstLabel(element) ?? (whole && 'labels' in element ? element.closest('label') : null);
  if (!label) return '';
  const text = shownText(label) || textOf(label, whole);
  return label.contains(element) ? cleanText(text.replace(renderedText(element), '')) : text;
}

/** The text of an element as a person sees it; that of one which isn't drawn at all is whole. */
export const shownText = (element: Element) => textOf(element, false);

function textOf(element: Element, whole: boolean): string {
  if (whole) return cleanText(element.textContent);
  const { text, lost } = seen.read(element);
  if (lost) return cleanText(text) || cleanText(seen.read(element, true).text);
  // What the page puts into a component's button is no text of the button's own.
  return (!text.includes(STRUCK) && renderedText(element)) || cleanText(text);
}

function typedValue(element: Element): string {
  const { value, type } = element as Partial<HTMLInputElement>;
  // That of a box to tick is never shown.
  if (type === 'checkbox' || type === 'radio') return '';
  return typeof value === 'string' && value && !isSecretField(element) ? cleanText(value) : '';
}

function lastOfPath(element: Element): string {
  if (element.localName !== 'a') return '';
  try {
    const { pathname, hash } = element as HTMLAnchorElement;
    const [path = ''] = (isRoute(hash) ? hash : pathname).split('?');
    return cleanText(decodeURIComponent(path.split('/').filter(Boolean).at(-1) ?? '').replace(/[_-]+/g, ' '));
  } catch {
    return '';
  }
}

const HEADINGS = 'h1, h2, h3, h4, h5, h6, [role="heading"], caption, legend';

export function firstHeading(element: Element): string {
  const heading = element.querySelector(HEADINGS);
  return heading ? shownText(heading) : '';
}

/** What a block calls itself. */
export const titleOf = (element: Element) => labelOf(element) || firstHeading(element);
