import type { z } from 'zod';
import type { clientConfigSchema } from '../../../src/contract/client-config.ts';
import type { OutsideModel } from '../model/outside-model.ts';

/** What the organisation has set for its applications; looked up at each request. */
export interface ApplicationSettings {
  clientConfig?: Partial<z.input<typeof clientConfigSchema>>;
  /** The update feed word for word; without it there is no newer version. */
  updateFeed?: string | null;
  /** People may sign in on the box's own page, too, which the contract calls "yandex". */
  browserSignIn?: boolean;
  /** A larger checkpoint of a chat is refused. */
  checkpointLimitBytes?: number;
  /** Answers in place of the practice model. */
  outsideModel?: OutsideModel | null;
}
