/** The text of a file's bytes; null when they are none. */
export function readText(bytes: Uint8Array): string | null {
  const text = decoded(bytes);
  return text.includes('\0') ? null : text;
}

function decoded(bytes: Uint8Array): string {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    // Russian spreadsheets still write tables this way.
    return new TextDecoder('windows-1251').decode(bytes);
  }
}
