import type { RecordsSaveOutcome } from '../../shared/dashboard-requests.ts';
import type { SaveOutcome } from '../../shared/file-dialog-outcomes.ts';
import type { BoxArtifacts } from '../server/library/box-artifacts.ts';

/** Saves what a dashboard shows as files of the person's own. */
export interface DashboardExports {
  saveRecordsXlsx(request: unknown, artifacts: BoxArtifacts): Promise<RecordsSaveOutcome>;
  savePicturePdf(request: unknown): Promise<SaveOutcome>;
  saveDashboardHtml(request: unknown): Promise<SaveOutcome>;
}
