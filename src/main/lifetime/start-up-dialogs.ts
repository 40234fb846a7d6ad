/*
 * Holds the message boxes of a start that can't go on as usual. Each function awaits the answer,
 * and where there is a choice, the index that comes back is looked up in the same array that gave
 * the buttons, so labels and answers can't drift apart.
 */
import type { Dialogs } from '../../platform/dialogs/dialogs.ts';
import type { SaveOutcome } from '../../shared/file-dialog-outcomes.ts';
import type { Trouble } from './start-trouble.ts';

const TITLE = 'Orvanta';
const CLOSE = 'Закрыть';
const SAVE_REPORT = 'Сохранить отчёт об ошибке…';
const TRY_AGAIN = 'Попробовать ещё раз';

/** The data folder was written by a newer version: this one leaves it alone. */
export async function refuseNewerData(dialogs: Dialogs): Promise<void> {
  await dialogs.message({
    kind: 'warning',
    title: TITLE,
    message: 'Нужна более новая версия Orvanta',
    detail:
      'Ваши данные сохранены более новой версией Orvanta, и эта версия не сможет с ними работать. ' +
      'Установите последнюю версию Orvanta и запустите её снова. Ваши данные не изменены.',
    buttons: [CLOSE],
  });
}

/** True when the person has seen to it and wants another start. */
export async function offerAnotherStart(dialogs: Dialogs, { heading, text }: Trouble): Promise<boolean> {
  const buttons = [TRY_AGAIN, CLOSE];
  const chosen = await dialogs.message({
    kind: 'error',
    title: TITLE,
    message: heading,
    detail: text,
    buttons,
  });
  // Only the first button gives true; any other answer means no further start.
  return buttons[chosen] === TRY_AGAIN;
}

/**
 * Resolves once the person has closed the last box. The report is written only when asked for, and
 * its outcome decides whether a second box follows.
 */
export async function reportMigrationFailure(dialogs: Dialogs, saveReport: () => Promise<SaveOutcome>): Promise<void> {
  // Closing stands first because defaultButton and cancelButton below point at index 0: a
  // dismissed box must not start saving.
  const buttons = [CLOSE, SAVE_REPORT];
  const chosen = await dialogs.message({
    kind: 'error',
    title: TITLE,
    message: 'Orvanta не смог подготовить ваши данные к новой версии',
    detail:
      'Ваши данные не потеряны: при следующем запуске Orvanta попробует ещё раз. ' +
      'Если ошибка повторится, сохраните отчёт об ошибке и передайте его в поддержку.',
    buttons,
    defaultButton: 0,
    cancelButton: 0,
  });
  if (buttons[chosen] !== SAVE_REPORT) return;
  const saved = await saveReport();
  // Whoever cancelled the saving knows it already, so no second box appears.
  if (saved.state === 'cancelled') return;
  await dialogs.message({
    title: TITLE,
    buttons: [CLOSE],
    ...(saved.state === 'saved'
      ? { kind: 'info', message: 'Отчёт об ошибке сохранён', detail: saved.path }
      : { kind: 'error', message: 'Отчёт об ошибке не сохранился', detail: saved.reason ?? '' }),
  });
}
