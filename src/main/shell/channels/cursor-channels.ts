/*
 * Passes the spirit requests to the spirit border and answers null while the app has none.
 */
import type { App } from '../../app.ts';
import type { RequestHandlers } from './register-channels.ts';

export function cursorHandlers(
  app: Pick<App, 'spiritBorder'>,
): Pick<RequestHandlers, Extract<keyof RequestHandlers, `spirit${string}`>> {
  return {
    spiritFrame: () => app.spiritBorder?.frame() ?? null,
    spiritCross: (point) => app.spiritBorder?.intoPage(point) ?? null,
  };
}
