/*
 * Joins the three ways of saving a dashboard (a workbook of records, a PDF and an HTML page) to
 * the dialog, the logger and the sources they share. The PDF side is made once, so that a later
 * `stop` reaches a saving begun earlier. The other two get what they need anew with each request.
 */
import type { Application } from '../../platform/application/application.ts';
import type { DashboardPageSaveOutcome, RecordsSaveOutcome } from '../../shared/dashboard-requests.ts';
import type { AskAndSave } from '../files/save-dialog.ts';
import type { Logger } from '../log/logger.ts';
import type { BoxArtifacts } from '../server/library/box-artifacts.ts';
import type { boxDatasetSnapshots } from '../server/library/box-dataset-snapshots.ts';
import { readViewerAssets } from './compose-dashboard-html.ts';
import { createPicturePrinter, type OpenPrintPage } from './picture-printer.ts';
import { saveDashboardHtml } from './save-dashboard-html.ts';
import { createPicturePdfs, type PicturePdfs } from './save-picture-pdf.ts';
import { saveRecordsXlsx } from './save-records-xlsx.ts';

/** Saves what a dashboard shows as files of the person's own. */
export interface DashboardExports {
  /**
   * The server is given with each call, unlike `snapshots`, which are fixed when the exports are
   * made. The request is `unknown`, so its form has to be checked before use.
   */
  saveRecordsXlsx(request: unknown, artifacts: BoxArtifacts): Promise<RecordsSaveOutcome>;
  readonly picturePdfs: PicturePdfs;
  saveDashboardHtml(request: unknown): Promise<DashboardPageSaveOutcome>;
}

interface DashboardExportsDeps {
  readonly save: AskAndSave;
  readonly openPrintPage: OpenPrintPage;
  readonly onPageGone: Application['onPageGone'];
  /**
   * Gets the id that `picturePdfs.stop` takes to end that saving.
   */
  readonly onPdfBegun: (savingId: string) => void;
  /** Holds what a page needs that works without the program. */
  readonly viewerFolder: string;
  /** Of the signed-in account. */
  readonly snapshots: ReturnType<typeof boxDatasetSnapshots>;
  readonly logger: Logger;
}

export function createDashboardExports(deps: DashboardExportsDeps): DashboardExports {
  const { save, snapshots, logger } = deps;
  const now = () => new Date();
  const print = createPicturePrinter({ openPage: deps.openPrintPage, onPageGone: deps.onPageGone });
  // A function, so nothing is read when the exports are made: a missing viewer file fails only the
  // saving of a page, and each call reads the files afresh.
  const assets = () => readViewerAssets(deps.viewerFolder);
  return {
    saveRecordsXlsx: (request, server) => saveRecordsXlsx(request, { server, save, logger }),
    picturePdfs: createPicturePdfs({ save, print, onBegun: deps.onPdfBegun, now, logger }),
    saveDashboardHtml: (request) => saveDashboardHtml(request, { save, assets, snapshots, now, logger }),
  };
}
