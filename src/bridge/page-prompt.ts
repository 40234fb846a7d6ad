import type { PageTransport } from '../platform/page/page-transport.ts';

/** From a page of the built-in browser to the main process, without a payload. */
const PAGE_PROMPT_CHANNEL = 'browser-page:prompt';

/**
 * Runs in each frame of a browser tab before the frame's own scripts. A dialog would hold up the page and whoever works
 * in it, so `prompt` answers at once, as if the person had cancelled.
 */
export function replacePrompt({ send }: Pick<PageTransport, 'send'>): void {
  Object.assign(globalThis, {
    prompt() {
      send(PAGE_PROMPT_CHANNEL);
      return null;
    },
  });
}
