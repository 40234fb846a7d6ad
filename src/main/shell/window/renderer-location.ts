/** Where the interface page lives: this address never leaves the machine. */
export const RENDERER_ORIGIN = 'https://orvanta.app';

export function isRendererDocument(address: string): boolean {
  try {
    const { origin, pathname, username, password, search } = new URL(address);
    return origin === RENDERER_ORIGIN && pathname === '/' && !username && !password && !search;
  } catch {
    return false;
  }
}
