/*
 * Answers the Blender channels through `app.blender`, or through absentBlender while there is
 * none. Switching and choosing the executable turn a failure into a logged warning and a sentence
 * for the person; status and recheck let it through.
 */
import type { App } from '../app.ts';
import { absentBlender } from '../office/applications/absent-applications.ts';
import { refuseOnFailure } from './refuse-on-failure.ts';
import type { GroupHandlers } from './register-channels.ts';

const SWITCH_FAILED = {
  warning: 'Blender switch failed',
  reason: 'Не удалось изменить подключение Blender. Попробуйте ещё раз или отправьте отчёт об ошибке.',
};
const CHOICE_FAILED = {
  warning: 'Blender path choice failed',
  reason: 'Не удалось выбрать файл. Попробуйте ещё раз.',
};

export function blenderHandlers(
  app: Pick<App, 'blender' | 'applications' | 'desktop' | 'window' | 'logger'>,
): GroupHandlers<'blender'> {
  // Asked at each call, so a Blender that is set after the handlers were made is still found.
  const blender = () => app.blender ?? absentBlender;
  return {
    blenderStatus: () => blender().status(),
    blenderSetEnabled: (enabled: unknown) =>
      refuseOnFailure(app.logger, SWITCH_FAILED, async () => {
        // Anything but true switches off. If this throws, the recheck below is skipped.
        const state = await blender().setEnabled(enabled === true);
        app.applications.recheck();
        return state;
      }),
    blenderRecheck: () => blender().recheck(),
    blenderChooseExecutable: () =>
      refuseOnFailure(app.logger, CHOICE_FAILED, async () => {
        const picked = await app.desktop.dialogs.open({
          title: 'Где лежит Blender',
          pick: 'file',
          filters: [{ name: 'Blender', extensions: ['exe'] }],
          ...(app.window && { window: app.window }),
        });
        // Without a picked file the answer is null, and the stored choice isn't touched.
        return picked?.[0] ? blender().chooseExecutable(picked[0]) : null;
      }),
  };
}
