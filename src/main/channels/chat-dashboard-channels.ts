/*
 * Maps the page's dashboard requests to the account's artifacts service and to the exports of the
 * program. Reading goes through accountOperations, with arguments unpacked where the service takes
 * them apart. Saving goes to app.exports, and where there are no exports the page hears the state
 * 'failed'.
 */
import { AccountUnknown } from '../account/account-seat.ts';
import type { App } from '../app.ts';
import { accountOperations } from './account-operation.ts';
import type { RequestHandlers } from './register-channels.ts';

export function chatDashboardHandlers(app: Pick<App, 'accounts' | 'exports'>) {
  const account = accountOperations(app);
  return {
    chatArtifactHead: account('artifacts', 'head'),
    chatArtifactVersion: ({ artifactId, version }) => account('artifacts', 'version')(artifactId, version),
    chatArtifactVersions: account('artifacts', 'versions'),
    // The parsed limit may be null, which the service is given as undefined.
    chatArtifacts: (limit) => account('artifacts', 'list')(limit ?? undefined),
    chatArtifactRecords: account('artifacts', 'records'),
    chatArtifactRecipe: ({ block, ...target }) => account('artifacts', 'recipe')(target, block),

    async chatSaveArtifactRecords(request) {
      // The export needs the artifacts service itself, so it is taken from the ready account here.
      const { artifacts } = await app.accounts.ready();
      if (!artifacts) throw new AccountUnknown();
      return app.exports?.saveRecordsXlsx(request, artifacts) ?? { state: 'failed' };
    },
    chatSavePicturePdf: (request) => app.exports?.savePicturePdf(request) ?? { state: 'failed' },
    chatSaveDashboardHtml: (request) => app.exports?.saveDashboardHtml(request) ?? { state: 'failed' },
  } satisfies Partial<RequestHandlers>;
}
