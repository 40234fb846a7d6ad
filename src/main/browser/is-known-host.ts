import type { WebPages } from '../../platform/web/web-pages.ts';
import { messageOf } from '../../shared/message-of.ts';
import type { Logger } from '../log/logger.ts';

const PATIENCE_MS = 3000;

/**
 * Whether somebody knows the host of the address. When nobody says so in time it counts as known: an error page is better
 * than handing the name of an internal site to a search engine.
 */
export async function isKnownHost(address: string, reach: WebPages['reach'], logger: Logger): Promise<boolean> {
  const patience = new Promise<boolean>((resolve) => {
    setTimeout(resolve, PATIENCE_MS, true).unref();
  });
  const answer = reach(address).then(
    ({ addresses, byProxy }) => byProxy || addresses.length > 0,
    (error: unknown) => {
      logger.warn(`A short name could not be looked up: ${messageOf(error)}`);
      return true;
    },
  );
  return Promise.race([answer, patience]);
}
