/*
 * Turns one dashboard version into the calls a view makes for the records behind a block, adding
 * that version's target to each request that goes over the page bridge.
 */
import type { DashboardTarget } from '../../../shared/dashboard-requests.ts';
import { toast } from '../../kit/toast-store.ts';
import { bridge } from '../../page-bridge.ts';
import type { RecordsService } from '../view-services.ts';
import type { ShownSource } from './picture-history.ts';

/** The records behind one version, as the organisation's server has them. */
export function recordsService(target: DashboardTarget, { records, offline }: ShownSource): RecordsService {
  const { chat } = bridge();
  return {
    availability: records,
    offline,
    // The view's `sort` travels as `order`. The named keys stand after both spreads, so nothing in
    // `piece` can replace them.
    page: (block, points, { sort, ...piece }) =>
      chat.artifactRecords({ ...target, ...piece, block, points, where: [], order: sort }),
    recipe: (block) => chat.artifactRecipe({ ...target, block }),
    save: (block, points, { sort }, title) =>
      chat.saveArtifactRecords({ ...target, block, points, where: [], order: sort, title }),
    announce: toast,
  };
}
