import type { Sessions } from './accounts/sessions.ts';
import type { ApplicationSettings } from './application/application-routes.ts';
import type { RouteMaker } from './checked-routes.ts';
import type { BoxFolder } from './storage/box-folder.ts';

/** What every subject of the box builds its routes from. */
export interface BoxParts extends Pick<BoxFolder, 'blobs' | 'database' | 'secrets'> {
  readonly routes: RouteMaker;
  readonly sessions: Sessions;
  /** May change while the box runs. */
  readonly settings: ApplicationSettings;
}
