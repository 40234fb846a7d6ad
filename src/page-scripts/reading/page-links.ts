import { percentDecoded } from '../../contract/percent-decoded.ts';
import { isRoute, withoutFragment } from '../../shared/web-address.ts';
import { cleanText } from '../seeing/clean-text.ts';
import { nameOf } from './element-names.ts';
import type { PageScan, ScannedElement } from './page-scan.ts';

interface LinkAddress {
  /** What makes two links the same one. */
  readonly key: string;
  readonly junk: 'якорь' | 'картинка' | 'почта' | null;
  readonly external: boolean;
}

export interface ListedLink {
  readonly entry: ScannedElement;
  readonly label: string;
}

export interface PageLinks {
  readonly own: readonly ListedLink[];
  /** To other sites. */
  readonly external: readonly ListedLink[];
  /** How many lead to a place in the page, to a picture, or where another one leads. */
  readonly junk: number;
}

const PICTURE = /\.(?:jpe?g|png|gif|svg|webp|bmp|tiff?)$/i;
const FOOTNOTE = /^(?:\[\s*[\da-zа-яё]{1,3}\s*\]|\^|\d{1,3}|[*†‡])$/i;

/** A bare number also leads to a page of a list, or to a day. */
export const isFootnote = (link: Element, name: string) =>
  FOOTNOTE.test(name) && !(/^\d/.test(name) && !link.closest('sup'));

/** Null for what isn't a link with an address. */
export function addressOf(element: Element): LinkAddress | null {
  if (element.localName !== 'a') return null;
  const link = element as HTMLAnchorElement;
  const written = element.getAttribute('href');
  if (written === null || typeof link.href !== 'string') return null;
  const isHere = link.hash !== '' && withoutFragment(link.href) === withoutFragment(location.href);
  const isPage = isRoute(link.hash) || (isHere && isUnknownPlace(link));
  const key = isPage ? link.href : withoutFragment(link.href);
  const isPlace = (written.length > 1 && written.startsWith('#') && written !== '#!') || isHere;
  const junk =
    isPlace && !isPage
      ? 'якорь'
      : PICTURE.test(link.pathname)
        ? 'картинка'
        : /^(?:mailto|tel):/i.test(written)
          ? 'почта'
          : null;
  const { host } = link;
  return { key, junk, external: host !== '' && host !== location.host && siteOf(host) !== siteOf(location.host) };
}

/** Some sites call their pages so: "#inbox". */
function isUnknownPlace({ hash, ownerDocument: page }: HTMLAnchorElement): boolean {
  const name = hash.slice(1);
  if (!name || /^top$/i.test(name)) return false;
  const names = [name, percentDecoded(name) ?? name];
  return !names.some((each) => page.getElementById(each) || page.getElementsByName(each).length > 0);
}

const siteOf = (host: string) => host.split('.').slice(-2).join('.');

/** The area of an entry as the model reads it. */
export const areaLabel = ({ context, section }: Pick<ScannedElement, 'context' | 'section'>) =>
  context.area.kind === 'main' ? `§ ${section}` : context.area.name;

export const isLink = ({ kind }: ScannedElement) => kind === 'l' || kind === 'L';

/** "[ 12a ]" is the longest. */
const FOOTNOTE_CHARS = 7;

function isFootnoteLink(link: Element): boolean {
  const isPlain = !link.firstElementChild && !link.hasAttribute('aria-label') && !link.hasAttribute('aria-labelledby');
  // To name thousands of links takes longer than to see that one can't be meant.
  return !(isPlain && cleanText(link.textContent).length > FOOTNOTE_CHARS) && isFootnote(link, nameOf(link));
}

export function listLinks(scan: PageScan): PageLinks {
  const own: ListedLink[] = [];
  const external: ListedLink[] = [];
  const known = new Set<string>();
  let junk = 0;
  for (const entry of scan.elements) {
    if (entry.context.hidden || !isLink(entry)) continue;
    const address = addressOf(entry.element);
    if (address?.junk || (address && known.has(address.key)) || isFootnoteLink(entry.element)) {
      junk += 1;
      continue;
    }
    if (address) known.add(address.key);
    const link = { entry, label: areaLabel(entry) };
    (address?.external ? external : own).push(link);
  }
  return { own, external, junk };
}
