/*
 * Holds the rows for Word, for Office add-ins by name and for Blender. They are `answer` rows
 * without a schema, so payloads arrive unread, are checked here by hand, and need no signed-in
 * account. A switch that succeeds is reported to `app.applications`; one that fails becomes a
 * refusal and a warning in the log.
 */
import { asJsonObject } from '../../contract/json-object.ts';
import { CELL_RANGE, type CellLink, OFFICE_APPLICATIONS } from '../../shared/local-applications.ts';
import { messageOf } from '../../shared/message-of.ts';
import { type Refusal, refusal, success } from '../../shared/result.ts';
import type { App } from '../app.ts';
import type { OfficeAddin } from '../office/addins/office-addin.ts';
import type { GroupRows } from './request-row.ts';

/** The person's own programs in which the agent can work. */
export const applicationRows: GroupRows<'word' | 'office' | 'blender'> = {
  wordStatus: { answer: ({ officeAddins }) => officeAddins.word.status() },
  wordSetEnabled: {
    answer: (app, enabled: unknown) =>
      refuseOnFailure(
        app,
        'Word add-in switch failed',
        'Не удалось изменить подключение Word. Попробуйте ещё раз или отправьте отчёт об ошибке.',
        async () => {
          // Only a literal true switches on; 1, 'true' or a missing payload switch off.
          const status = await app.officeAddins.word.setEnabled(enabled === true);
          app.applications.noteWord(status);
          return success(status);
        },
      ),
  },

  officeStatus: { answer: (app, application: unknown) => addinOf(app, application).status() },
  officeSetEnabled: {
    answer(app, change: { readonly application?: unknown; readonly enabled?: unknown } | null | undefined) {
      // Looked up outside refuseOnFailure, so an unknown name fails the request instead of reading
      // as a failed switch. A null change gets here as an undefined name and fails the same way.
      const addin = addinOf(app, change?.application);
      return refuseOnFailure(
        app,
        'Office add-in switch failed',
        'Не удалось изменить подключение. Попробуйте ещё раз или отправьте отчёт об ошибке.',
        async () => {
          const status = await addin.setEnabled(change?.enabled === true);
          app.applications.recheck();
          return success(status);
        },
      );
    },
  },
  officeGoToCell: {
    answer: async ({ openDocuments }, link: unknown) => openDocuments.goToCell(cellLink(link)),
  },

  blenderStatus: { answer: ({ blender }) => blender.status() },
  blenderSetEnabled: {
    answer: (app, enabled: unknown) =>
      refuseOnFailure(
        app,
        'Blender switch failed',
        'Не удалось изменить подключение Blender. Попробуйте ещё раз или отправьте отчёт об ошибке.',
        async () => {
          const state = await app.blender.setEnabled(enabled === true);
          app.applications.recheck();
          // Goes back as it is, without the `success` wrapper of the Word and Office switches.
          return state;
        },
      ),
  },
  blenderRecheck: { answer: ({ blender }) => blender.recheck() },
  blenderChooseExecutable: {
    answer: (app) =>
      refuseOnFailure(app, 'Blender path choice failed', 'Не удалось выбрать файл. Попробуйте ещё раз.', async () => {
        const window = app.window.current();
        const picked = await app.desktop.dialogs.open({
          title: 'Где лежит Blender',
          pick: 'file',
          filters: [{ name: 'Blender', extensions: ['exe'] }],
          ...(window && { window }),
        });
        // Only the first path counts. A missing or empty pick answers null, not a refusal.
        return picked?.[0] ? app.blender.chooseExecutable(picked[0]) : null;
      }),
  },
};

/**
 * The name is matched against the known applications before it indexes the record, so a word such
 * as 'constructor' can't reach an inherited property.
 */
function addinOf({ officeAddins }: App, name: unknown): OfficeAddin {
  const application = OFFICE_APPLICATIONS.find((known) => known === name);
  if (!application) throw new Error('Unknown Office add-in');
  return officeAddins[application];
}

function cellLink(link: unknown): CellLink {
  const { book, sheet, range } = asJsonObject(link);
  // The types are checked before the pattern, because `test` would turn a number into text and
  // might accept it.
  if (typeof book !== 'string' || typeof sheet !== 'string' || typeof range !== 'string' || !CELL_RANGE.test(range)) {
    throw new Error('Invalid cell link');
  }
  return { book, sheet, range };
}

/** The person reads the reason, the log keeps the cause. */
async function refuseOnFailure<Answer>(
  { logger }: App,
  warning: string,
  reason: string,
  act: () => Promise<Answer>,
): Promise<Answer | Refusal> {
  try {
    // The `await` keeps a rejection inside this try; returned bare, it would reach the caller
    // unlogged.
    return await act();
  } catch (error) {
    logger.warn(`${warning}: ${messageOf(error)}`);
    return refusal(reason);
  }
}
