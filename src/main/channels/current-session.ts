/*
 * Gives the server link and its session as they are when asked; nothing is cached, so callers
 * should ask again for each request.
 */
import type { App } from '../app.ts';
import type { ServerLink, ServerSession } from '../server/connection/server-link.ts';

/** Fails before the program has made its connection. */
export function currentLink({ serverLink }: Pick<App, 'serverLink'>): ServerLink {
  if (!serverLink) throw new Error('Session controller is not initialised yet');
  return serverLink;
}

export function currentSession(app: Pick<App, 'serverLink'>): ServerSession {
  return currentLink(app).session();
}
