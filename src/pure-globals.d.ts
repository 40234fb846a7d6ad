// What the folders without Node and DOM may still use: the same in every process.
declare class URL {
  /**
   * Throws on an address that can't be parsed; ask canParse first where the text comes from
   * outside.
   */
  constructor(url: string, base?: string | URL);
  static canParse(url: string, base?: string | URL): boolean;
  hash: string;
  host: string;
  hostname: string;
  href: string;
  readonly origin: string;
  password: string;
  pathname: string;
  port: string;
  protocol: string;
  search: string;
  username: string;
}

declare class TextEncoder {
  encode(text?: string): Uint8Array<ArrayBuffer>;
}

declare class TextDecoder {
  /**
   * Without `fatal`, malformed bytes become U+FFFD instead of an error.
   */
  constructor(label?: string, options?: { fatal?: boolean; ignoreBOM?: boolean });
  decode(bytes?: Uint8Array): string;
}

declare const crypto: {
  readonly subtle: { digest(algorithm: 'SHA-256', data: Uint8Array<ArrayBuffer>): Promise<ArrayBuffer> };
};

declare function atob(text: string): string;
/**
 * Throws on characters above U+00FF, so other text must become UTF-8 bytes first.
 */
declare function btoa(bytes: string): string;
