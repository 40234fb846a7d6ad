export interface Clipboard {
  readText(): Promise<string>;
  writeText(text: string): Promise<void>;
  /** Takes a PNG file's bytes. */
  writePicture(png: Uint8Array): Promise<void>;
}
