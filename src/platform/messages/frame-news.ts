import type { WebViewNews } from './web-view.ts';

/** What the platform's script in a frame tells; places are the frame's, and so are the ids of controls. */
export type FrameNews =
  | Exclude<WebViewNews, { readonly kind: 'copied' }>
  /** Whether one with the keyboard lies under the pointer. */
  | { readonly kind: 'number-field'; readonly under: boolean };
