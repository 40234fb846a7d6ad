import type { DocumentNews } from '../../messages/document-news.ts';

const LONGEST_TITLE = 4096;
const LONGEST_ICON = 100_000;
/** Addresses that a browser shows by itself; any other one starts a program. */
const OWN_KINDS = ['http:', 'https:', 'about:', 'blob:', 'data:', 'javascript:', 'file:', 'chrome-error:'];

/** Runs in a world of the platform's own before the site's first script, in every frame. */
export function watchDocument(tell: (news: DocumentNews) => void): void {
  const refuse = (what: string) => tell({ kind: 'refused', what });
  stopPrograms(() => refuse('external-app'));
  watchWindows(refuse);
  // An error page of Chromium's own has no title that a person should read.
  if (window !== top || location.protocol === 'chrome-error:') return;
  let told = '';
  const look = () => {
    const sign = { origin, title: cut(document.title || fileName()), icon: iconAddress() };
    const text = JSON.stringify(sign);
    if (text !== told) tell({ kind: 'sign', sign });
    told = text;
  };
  const changes = { childList: true, subtree: true, characterData: true, attributeFilter: ['href', 'rel'] };
  // A site can write its whole document anew: then the head is another one.
  const follow = () => {
    for (const place of [document, document.documentElement]) if (place) watcher.observe(place, { childList: true });
    if (document.head) watcher.observe(document.head, changes);
    look();
  };
  const watcher = new MutationObserver(follow);
  follow();
  // A window that a page of the same site has opened gets its document later, and nothing runs anew.
  window.addEventListener('DOMContentLoaded', follow);
  // Kept while another document stood in its place, it comes back as it was.
  window.addEventListener('pageshow', ({ persisted }) => {
    if (persisted) told = '';
    look();
  });
}

function cut(title: string): string {
  // No half of a character at the end.
  return title.length > LONGEST_TITLE ? title.slice(0, LONGEST_TITLE).replace(/[\uD800-\uDBFF]$/, '') : title;
}

/** A PDF has no title of its own; empty for whatever has one. */
function fileName(): string {
  if (document.contentType !== 'application/pdf') return '';
  const name = location.pathname.split('/').at(-1) ?? '';
  try {
    return decodeURIComponent(name);
  } catch {
    return name; // It isn't written in today's letters.
  }
}

function iconAddress(): string | null {
  const links = [...document.querySelectorAll<HTMLLinkElement>('link[rel~="icon" i]')];
  const own = links.findLast(({ href }) => /^(https?|data):/.test(href) && href.length <= LONGEST_ICON);
  if (own) return own.href;
  return location.protocol.startsWith('http') ? new URL('/favicon.ico', location.href).href : null;
}

/** Printing, the whole screen and a video over other windows: Chromium does it where nobody sees it, or not at all. */
function watchWindows(refuse: (what: string) => void): void {
  window.addEventListener('beforeprint', () => refuse('print'), true);
  for (const error of ['fullscreenerror', 'webkitfullscreenerror']) {
    window.addEventListener(error, () => refuse('fullscreen'), true);
  }
  window.addEventListener(
    'enterpictureinpicture',
    () => {
      document.exitPictureInPicture().catch(() => {}); // The site has left it.
      refuse('picture-in-picture');
    },
    true,
  );
}

function stopPrograms(onStopped: () => void): void {
  navigation.addEventListener('navigate', (event) => {
    const { protocol } = new URL(event.destination.url);
    if (OWN_KINDS.includes(protocol)) return;
    event.preventDefault();
    onStopped();
  });
}
