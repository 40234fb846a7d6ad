import type { ContextMenuRequest, KeyPress } from '../page.ts';

/** What the guard in a page tells the main process. */
export type PageReport =
  | ({ readonly kind: 'key' } & KeyPress)
  | { readonly kind: 'alt-tap' }
  | ({ readonly kind: 'context-menu' } & ContextMenuRequest)
  /** To an address that needs no request, such as mailto:. The guard has stopped it. */
  | { readonly kind: 'navigation'; readonly address: string }
  | { readonly kind: 'new-window'; readonly address: string }
  | { readonly kind: 'refused'; readonly what: string; readonly address: string }
  /** What the system asks of everything that moves. */
  | { readonly kind: 'motion'; readonly reduced: boolean }
  /** Size, focus or visibility are others than before. */
  | { readonly kind: 'window'; readonly focused: boolean; readonly visible: boolean };
