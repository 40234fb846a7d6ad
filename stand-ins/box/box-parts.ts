import type { Person, Sessions } from './accounts/sessions.ts';
import type { ApplicationSettings } from './application/application-settings.ts';
import type { BoxFolder } from './box-folder.ts';
import type { RouteMaker } from './checked-routes.ts';

/** What every subject of the box builds its routes from. */
export interface BoxParts extends Pick<BoxFolder, 'blobs' | 'database' | 'secrets'> {
  readonly routes: RouteMaker;
  readonly sessions: Sessions;
  /** May change while the box runs. */
  readonly settings: ApplicationSettings;
}

/** Whom the examples of a new box belong to. */
export interface ExamplePeople {
  readonly member: Person;
  readonly administrator: Person;
}
