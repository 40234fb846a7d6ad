/*
 * Answers one request about the page with one of four kinds: pdf, text, stale-ref or snapshot. The
 * text branch returns before the registry is opened, so reading text leaves the numbers of
 * elements alone. For an outline the registry is opened first and handed on, and its counter is
 * read last, so that it covers the numbers just given.
 */
import { cutText } from '../../../shared/cut-text.ts';
import type { OutlineRequest, PageSnapshot, TextRequest } from '../../commands/snapshot-request.ts';
import { lookAnew } from '../page-sight.ts';
import { outlinePage } from './page-outline.ts';
import { readPageText } from './page-text.ts';
import { openRefs } from './snapshot-refs.ts';
import { ADDRESS_CHARS } from './snapshot-text.ts';

/** The page's main text, or its outline with numbered elements. Needs none of the page's other scripts. */
export function pageSnapshot(request: TextRequest | OutlineRequest): PageSnapshot {
  lookAnew();
  const url = cutText(location.href, ADDRESS_CHARS);
  if (document.contentType === 'application/pdf') return { kind: 'pdf', url };
  // The presence of the key decides, not its value.
  if ('text' in request) return { kind: 'text', url, ...readPageText(request.maxChars, request.redacted) };
  const registry = openRefs(request.refFloor);
  const outline = outlinePage(request, registry);
  if (!outline) return { kind: 'stale-ref', url, ref: request.ref ?? '' };
  return {
    kind: 'snapshot',
    url,
    ...outline,
    refCounter: registry.counter,
    viewport: {
      width: innerWidth,
      height: innerHeight,
      scrollY: Math.round(scrollY),
      documentHeight: document.documentElement.scrollHeight,
    },
  };
}
