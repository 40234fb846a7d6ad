/*
 * Answers the page's requests for artifacts and for exports to files. Reads go to the account's
 * artifacts service once their payload has been shaped or checked, and a payload that fails its
 * schema becomes a refusal instead of an exception. Exports go to the app's exporter, and without
 * one the answer is a failed state.
 */
import { asJsonObject } from '../../../contract/json-object.ts';
import { refusal } from '../../../shared/result.ts';
import type { App } from '../../app.ts';
import { AccountUnknown } from '../../server/account/account-seat.ts';
import { accountOperations } from './account-operation.ts';
import { withText } from './chat-arguments.ts';
import { artifactListLimit, recipeRequestSchema, recordsPageRequestSchema } from './chat-dashboard-requests.ts';
import type { RequestHandlers } from './register-channels.ts';

export function chatDashboardHandlers(app: Pick<App, 'accounts' | 'exports'>) {
  const account = accountOperations(app);
  return {
    chatArtifactHead: withText(account('artifacts', 'head')),
    chatArtifactVersion(payload) {
      // The version may come as a number or as digits: 3 and '3' both go on as 3.
      const { artifactId, version } = asJsonObject(payload);
      return account('artifacts', 'version')(String(artifactId), Number(version));
    },
    chatArtifactVersions: withText(account('artifacts', 'versions')),
    chatArtifacts: (limit) => account('artifacts', 'list')(artifactListLimit(limit)),
    async chatArtifactRecords(payload) {
      const request = recordsPageRequestSchema.safeParse(payload);
      return request.success ? account('artifacts', 'records')(request.data) : refusal('refused');
    },
    async chatArtifactRecipe(payload) {
      const request = recipeRequestSchema.safeParse(payload);
      if (!request.success) return refusal('not_found');
      // The block is split off because the operation takes it as a second argument; what remains
      // names the target.
      const { block, ...target } = request.data;
      return account('artifacts', 'recipe')(target, block);
    },

    async chatSaveArtifactRecords(request) {
      // The exporter needs the artifacts service itself to fetch the records, so the seat is asked
      // directly.
      const { artifacts } = await app.accounts.ready();
      // A missing service throws, while a missing exporter below answers with failed.
      if (!artifacts) throw new AccountUnknown();
      return app.exports?.saveRecordsXlsx(request, artifacts) ?? { state: 'failed' };
    },
    chatSavePicturePdf: (request) => app.exports?.savePicturePdf(request) ?? { state: 'failed' },
    chatSaveDashboardHtml: (request) => app.exports?.saveDashboardHtml(request) ?? { state: 'failed' },
  } satisfies Partial<RequestHandlers>;
}
