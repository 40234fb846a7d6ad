/*
 * Passes spirit requests to app.spiritBorder and answers null while there is no border.
 */
import type { App } from '../app.ts';
import type { GroupHandlers } from './register-channels.ts';

export function cursorHandlers(app: Pick<App, 'spiritBorder'>): GroupHandlers<'spirit'> {
  return {
    spiritFrame: () => app.spiritBorder?.frame() ?? null,
    spiritCross: (point) => app.spiritBorder?.intoPage(point) ?? null,
  };
}
