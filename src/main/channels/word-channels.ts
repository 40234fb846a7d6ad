/*
 * Answers the page's requests about the Word add-in: one reads its status, the other switches it
 * and passes the new status on to the applications.
 */
import { success } from '../../shared/result.ts';
import type { App } from '../app.ts';
import { absentOfficeAddins } from '../office/applications/absent-applications.ts';
import { refuseOnFailure } from './refuse-on-failure.ts';
import type { GroupHandlers } from './register-channels.ts';

const SWITCH_FAILED = {
  warning: 'Word add-in switch failed',
  reason: 'Не удалось изменить подключение Word. Попробуйте ещё раз или отправьте отчёт об ошибке.',
};

export function wordHandlers(app: Pick<App, 'officeAddins' | 'applications' | 'logger'>): GroupHandlers<'word'> {
  // Looked up at each call, so a request meets the add-ins the app holds at that moment.
  const addin = () => (app.officeAddins ?? absentOfficeAddins).word;
  return {
    wordStatus: () => addin().status(),
    wordSetEnabled: (enabled: unknown) =>
      refuseOnFailure(app.logger, SWITCH_FAILED, async () => {
        // Only a literal true switches it on; 'true' or 1 switches it off.
        const status = await addin().setEnabled(enabled === true);
        app.applications.noteWord(status);
        return success(status);
      }),
  };
}
