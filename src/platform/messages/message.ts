/** What passes between a page and this process, without its value. */
export type Message =
  | { readonly kind: 'request'; readonly channel: string; readonly id: number }
  | { readonly kind: 'send' | 'push'; readonly channel: string }
  | { readonly kind: 'answer' | 'failure'; readonly id: number }
  /** The other side has taken one piece of a long message. */
  | { readonly kind: 'taken' }
  /** From the page: how large am I shown? To the page: its zoom as a factor. */
  | { readonly kind: 'zoom' }
  /** To the page: nobody listens any more. */
  | { readonly kind: 'closed' };

export interface Base64 {
  encode(bytes: Uint8Array): string;
  decode(text: string): Uint8Array;
}

/**
 * The longest text that passes at once. Longer ones, and long byte arrays, travel in pieces beside the rest of their
 * message, so that no step of the way takes long.
 */
export const PIECE_CHARS = 64 * 1024;

/** What was taken out of a message's value: the place is empty in its JSON. */
export interface Attachment {
  readonly path: readonly string[];
  /** The number of the stream that brings it, or its bytes in base64. */
  readonly from: number | string;
}
