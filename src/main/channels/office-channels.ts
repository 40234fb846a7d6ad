/*
 * Answers the page's requests about Office add-ins: reading a status, switching an add-in on or
 * off, and going to a cell range. The application's name is looked up first and picks the add-in.
 * The switch itself runs inside `refuseOnFailure`, so its failure comes back as a refusal, while
 * malformed input throws.
 */
import { asJsonObject } from '../../contract/json-object.ts';
import { CELL_RANGE, type CellLink, OFFICE_APPLICATIONS } from '../../shared/local-applications.ts';
import { refusal, success } from '../../shared/result.ts';
import type { App } from '../app.ts';
import { absentOfficeAddins } from '../office/applications/absent-applications.ts';
import type { OfficeAddin } from '../shell/neighbours.ts';
import { refuseOnFailure } from './refuse-on-failure.ts';
import type { GroupHandlers } from './register-channels.ts';

const SWITCH_FAILED = {
  warning: 'Office add-in switch failed',
  reason: 'Не удалось изменить подключение. Попробуйте ещё раз или отправьте отчёт об ошибке.',
};

export function officeHandlers(
  app: Pick<App, 'officeAddins' | 'applications' | 'hubRegistry' | 'logger'>,
): GroupHandlers<'office'> {
  const addinOf = (name: unknown): OfficeAddin => {
    // Only a value found in the list is used as a key below, so other texts and non-texts never
    // index the add-ins.
    const application = OFFICE_APPLICATIONS.find((known) => known === name);
    if (!application) throw new Error('Unknown Office add-in');
    return (app.officeAddins ?? absentOfficeAddins)[application];
  };
  return {
    officeStatus: (application: unknown) => addinOf(application).status(),
    officeSetEnabled(change: { readonly application?: unknown; readonly enabled?: unknown } | null | undefined) {
      // Looked up outside `refuseOnFailure`, so an unknown application throws instead of becoming
      // a refusal.
      const addin = addinOf(change?.application);
      return refuseOnFailure(app.logger, SWITCH_FAILED, async () => {
        // Only a literal true switches on; a missing value, 1 or 'true' switches off.
        const status = await addin.setEnabled(change?.enabled === true);
        // Comes after the switch has finished; a failed switch skips it.
        app.applications.recheck();
        return success(status);
      });
    },
    officeGoToCell(link: unknown) {
      const cells = cellLink(link);
      return app.hubRegistry?.goToCell(cells) ?? refusal('Excel не подключён.');
    },
  };
}

function cellLink(link: unknown): CellLink {
  const { book, sheet, range } = asJsonObject(link);
  if (typeof book !== 'string' || typeof sheet !== 'string' || typeof range !== 'string' || !CELL_RANGE.test(range)) {
    throw new Error('Invalid cell link');
  }
  return { book, sheet, range };
}
