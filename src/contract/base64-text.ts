// Spread into one call, a large file would pass the platform's limit on arguments.
const BASE64_CHUNK = 32_768;

// The digits before one and before two "=" whose unused bits are zero.
const LAST_DIGITS = { 1: 'AEIMQUYcgkosw048', 2: 'AQgw' } as const;

function paddingLength(text: string): 0 | 1 | 2 {
  if (text.endsWith('==')) return 2;
  return text.endsWith('=') ? 1 : 0;
}

/** Whether this is the one standard text of some bytes: no white space, full padding, unused bits zero. */
export function isCanonicalBase64(text: string): boolean {
  if (text.length % 4 !== 0) return false;
  const padding = paddingLength(text);
  const digits = text.slice(0, text.length - padding);
  if (/[^A-Za-z0-9+/]/.test(digits)) return false;
  return padding === 0 || LAST_DIGITS[padding].includes(digits.slice(-1));
}

/** Number of bytes that a canonical text stands for, by its length alone. */
export function base64ByteLength(text: string): number {
  return Math.floor(text.length / 4) * 3 - paddingLength(text);
}

export function base64ToBytes(text: string): Uint8Array<ArrayBuffer> {
  const binary = atob(text);
  const bytes = new Uint8Array(binary.length);
  for (let i = 0; i < binary.length; i += 1) bytes[i] = binary.charCodeAt(i);
  return bytes;
}

export function bytesToBase64(bytes: Uint8Array): string {
  let binary = '';
  for (let start = 0; start < bytes.length; start += BASE64_CHUNK) {
    // Several times as quick as spreading them.
    binary += Reflect.apply(String.fromCharCode, null, bytes.subarray(start, start + BASE64_CHUNK));
  }
  return btoa(binary);
}
