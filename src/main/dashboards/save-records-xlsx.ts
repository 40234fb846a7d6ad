/*
 * Checks a request for records, has the server make the workbook and passes its bytes to the save
 * callback's write. The title serves only the file name and is split off before the request goes
 * to the server. If the server refuses, nothing is written and its reason becomes the outcome.
 */
import { z } from 'zod';
import { dashboardTargetSchema, recordsArrangementSchema } from '../../dashboard-spec/records/record-requests.ts';
import { cutText } from '../../shared/cut-text.ts';
import type { RecordsSaveOutcome } from '../../shared/dashboard-requests.ts';
import { safeFileName } from '../../shared/safe-file-name.ts';
import type { AskAndSave } from '../files/save-dialog.ts';
import type { Logger } from '../log/logger.ts';
import type { BoxArtifacts } from '../server/library/box-artifacts.ts';

const TITLE_LIMIT = 200;
const FALLBACK_NAME = 'Записи';

/**
 * A missing or non-string title doesn't refuse the export, unlike a wrong target or arrangement; a
 * longer one is cut to the limit.
 */
const arrangementRequest = dashboardTargetSchema.extend(recordsArrangementSchema.shape).extend({
  title: z
    .string()
    .catch('')
    .transform((title) => cutText(title, TITLE_LIMIT)),
});

interface RecordsExportDeps {
  readonly server: Pick<BoxArtifacts, 'recordsXlsx'>;
  readonly save: AskAndSave;
  readonly logger: Logger;
}

/** Saves the records behind a block as a workbook, which the server makes. */
export async function saveRecordsXlsx(
  payload: unknown,
  { server, save, logger }: RecordsExportDeps,
): Promise<RecordsSaveOutcome> {
  const read = arrangementRequest.safeParse(payload);
  if (!read.success) {
    logger.error('Refused a malformed records export request');
    return { state: 'failed' };
  }
  const { title, ...request } = read.data;
  // With an empty title the suggested name is built from 'Записи — записи'.
  const question = {
    title: 'Скачать записи в XLSX',
    name: safeFileName(`${title || FALLBACK_NAME} — записи`, '.xlsx', FALLBACK_NAME),
    filter: { name: 'Excel', extensions: ['xlsx'] },
    failure: 'Saving records as XLSX failed',
  };
  return save<RecordsSaveOutcome>(question, async (write) => {
    const workbook = await server.recordsXlsx(request);
    return workbook.ok ? write(workbook.bytes) : { state: 'refused', reason: workbook.reason };
  });
}
