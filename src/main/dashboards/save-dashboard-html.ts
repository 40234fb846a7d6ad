/*
 * Turns a request from the window into one HTML page and hands it to the save callback's write.
 * The payload is read twice, once for the export settings and once for the dashboard, and both
 * must pass before save is called. Within the callback the frame comes first, because the byte
 * budget for the rows is worked out from it; then the rows are fetched and put in. Why rows were
 * left out travels with the outcome as withheld.
 */
import { z } from 'zod';
import type { DashboardPageExport, DashboardPageSaveOutcome } from '../../shared/dashboard-requests.ts';
import type { WithheldRows } from '../../shared/html-export.ts';
import { safeFileName } from '../../shared/safe-file-name.ts';
import type { AskAndSave } from '../files/save-dialog.ts';
import type { Logger } from '../log/logger.ts';
import {
  type DatasetSnapshot,
  type DatasetSnapshots,
  SnapshotsUnavailable,
} from '../server/library/box-dataset-snapshots.ts';
import { composeDashboardHtml, datasetBudget, pageFrame, type ViewerAssets } from './compose-dashboard-html.ts';
import { requestedPicture } from './requested-picture.ts';

/**
 * An entry that the shared type doesn't know fails to compile, but a mode added to that type must
 * be added here by hand, or its requests are refused.
 */
const MODES = ['rows', 'aggregates'] as const satisfies DashboardPageExport['mode'][];
const requestedExport = z.object({ mode: z.enum(MODES), artifactId: z.string().nullish() });

const NO_ROWS = 'Сервер не отдал данные. Попробуйте чуть позже или сохраните файл без строк.';

type Snapshots = (artifactId: string, version: number, budgetBytes: number) => Promise<DatasetSnapshots>;

interface HtmlExportDeps {
  readonly save: AskAndSave;
  readonly assets: () => Promise<ViewerAssets>;
  /** Of the signed-in account. */
  readonly snapshots: Snapshots;
  readonly now: () => Date;
  readonly logger: Logger;
}

/** Saves a dashboard as one page that works in any browser, without the program and without a network. */
export async function saveDashboardHtml(
  payload: unknown,
  { save, assets, snapshots, now, logger }: HtmlExportDeps,
): Promise<DashboardPageSaveOutcome> {
  const asked = requestedExport.safeParse(payload);
  const picture = asked.success ? await requestedPicture(payload) : null;
  if (!asked.success || !picture) {
    logger.error('Refused a malformed or oversized dashboard HTML request');
    return { state: 'failed' };
  }
  const question = {
    title: 'Сохранить дашборд в HTML',
    name: safeFileName(picture.title, '.html', 'Дашборд'),
    filter: { name: 'HTML', extensions: ['html'] },
    failure: 'Saving a dashboard as HTML failed',
    // Only a failure to fetch the rows gets this text, which suggests saving without them; other
    // errors get none from here.
    trouble: (error: unknown) => (error instanceof SnapshotsUnavailable ? NO_ROWS : undefined),
  };
  return save(question, async (write) => {
    const frame = await pageFrame({ ...picture, assets: await assets(), snapshotAt: now() });
    const { mode, artifactId = null } = asked.data;
    const rows = await rowsFor(mode, artifactId, picture.version, datasetBudget(frame), snapshots);
    const { html, withheld } = composeDashboardHtml(frame, rows);
    // Taken from the composed page and not from rows, so the outcome reports what composing
    // decided.
    return { ...(await write(html)), withheld };
  });
}

/** The rows behind the dashboard, or why the page goes without them. */
async function rowsFor(
  mode: DashboardPageExport['mode'],
  artifactId: string | null,
  version: number,
  budgetBytes: number,
  snapshots: Snapshots,
): Promise<{ readonly datasets: readonly DatasetSnapshot[]; readonly withheld: WithheldRows | null }> {
  const without = (withheld: WithheldRows) => ({ datasets: [], withheld });
  // Returns before the server is asked, so saving without rows doesn't depend on the snapshots.
  if (mode === 'aggregates') return without('requested');
  if (!artifactId) return without('no_datasets');
  const { rowsAllowed, deniedByAdmin, tooLarge, datasets } = await snapshots(artifactId, version, budgetBytes);
  // Permission is looked at before size: rows that are both forbidden and too large are reported
  // as 'forbidden'.
  if (!rowsAllowed) return without(deniedByAdmin ? 'forbidden' : 'not_allowed');
  if (tooLarge) return without('too_large');
  return datasets.length === 0 ? without('no_datasets') : { datasets, withheld: null };
}
