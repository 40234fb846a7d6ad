import type { z } from 'zod';
import type { clientConfigSchema } from '../../src/contract/client-config.ts';
import type { Person, Sessions } from './accounts/sessions.ts';
import type { BoxFolder } from './box-folder.ts';
import type { RouteMaker } from './checked-routes.ts';
import type { ServiceAccess } from './connectors/service-access.ts';
import type { OutsideModel } from './language-model/outside-model.ts';

/** What every subject of the box builds its routes from. */
export interface BoxParts extends Pick<BoxFolder, 'blobs' | 'database' | 'secrets'> {
  readonly routes: RouteMaker;
  readonly sessions: Sessions;
  readonly services: ServiceAccess;
  /** May change while the box runs. */
  readonly settings: ApplicationSettings;
}

/** Whom the examples of a new box belong to. */
export interface ExamplePeople {
  readonly member: Person;
  readonly administrator: Person;
}

/** What the organisation has set for its applications; looked up at each request. */
export interface ApplicationSettings {
  clientConfig?: Partial<z.input<typeof clientConfigSchema>>;
  /** The update feed word for word; without it there is no newer version. */
  updateFeed?: string | null;
  /** People may sign in on the box's own page, too, which the contract calls "yandex". */
  browserSignIn?: boolean;
  /** A larger checkpoint of a chat is refused. */
  checkpointLimitBytes?: number;
  /** How long after its upload a file is being prepared; otherwise it is ready at once. */
  preparationMs?: number;
  /** How long a chat's Python waits for its next cell; otherwise 15 minutes. */
  kernelIdleMs?: number;
  /** How long the practice model takes for each word; otherwise as long as a real one. */
  wordMs?: number;
  /** Answers in place of the practice model. */
  outsideModel?: OutsideModel | null;
}
