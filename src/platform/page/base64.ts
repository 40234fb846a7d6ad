import type { Base64 } from '../messages/message-frames.ts';

// Newer than the DOM types in use.
export const base64: Base64 = {
  encode: (bytes) => (bytes as unknown as { toBase64(): string }).toBase64(),
  decode: (text) => (Uint8Array as unknown as { fromBase64(text: string): Uint8Array }).fromBase64(text),
};
