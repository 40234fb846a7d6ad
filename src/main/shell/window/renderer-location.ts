/** Where the interface page lives: this address never leaves the machine. */
export const RENDERER_ORIGIN = 'https://orvanta.app';

/** The page reaches nothing by itself: every exchange goes through its bridge. */
export const RENDERER_POLICY =
  "default-src 'self'; script-src 'self'; style-src 'self' 'unsafe-inline'; img-src 'self' data: blob:; connect-src 'none'; form-action 'none'; base-uri 'none'";

export function isRendererDocument(address: string): boolean {
  try {
    const { origin, pathname, username, password, search } = new URL(address);
    return origin === RENDERER_ORIGIN && pathname === '/' && !username && !password && !search;
  } catch {
    return false;
  }
}
