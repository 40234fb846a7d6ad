import type { SaveOutcome } from '../../shared/file-dialog-outcomes.ts';
import { safeFileName } from '../../shared/safe-file-name.ts';
import type { AskAndSave } from '../files/save-dialog.ts';
import { faultKind, type Logger } from '../log/logger.ts';
import { PrintFailed, type PrintPicture } from './picture-printer.ts';
import { type RequestedPicture, requestedPicture } from './requested-picture.ts';

interface PdfExportDeps {
  readonly save: AskAndSave;
  readonly print: PrintPicture;
  readonly now: () => Date;
  readonly logger: Logger;
}

/** Saves a dashboard as it is drawn, for the printer. */
export async function savePicturePdf(
  payload: unknown,
  { save, print, now, logger }: PdfExportDeps,
): Promise<SaveOutcome> {
  const picture = await requestedPicture(payload);
  if (!picture) {
    logger.error('Refused a malformed or oversized picture PDF request');
    return { state: 'failed' };
  }
  const question = {
    title: 'Сохранить дашборд в PDF',
    name: safeFileName(picture.title, '.pdf', 'Дашборд'),
    filter: { name: 'PDF', extensions: ['pdf'] },
    failure: 'Saving a picture as PDF failed',
    faultFields: (error: unknown) => ({
      ...faultKind(error),
      reason: error instanceof PrintFailed ? error.message : null,
    }),
  };
  return save(question, async (write) =>
    write(await print({ spec: picture.spec, footer: pictureFooter(picture, now()) })),
  );
}

const DAY = new Intl.DateTimeFormat('ru', { day: '2-digit', month: '2-digit', year: 'numeric' });

function pictureFooter({ title, version }: RequestedPicture, moment: Date): string {
  return `${title} · версия ${version} · ${DAY.format(moment)}`;
}
