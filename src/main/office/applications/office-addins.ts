import type { CellLink, OfficeAddinStatus, OfficeApplication } from '../../../shared/local-applications.ts';
import type { Result } from '../../../shared/result.ts';

/** What brings the agent into one of the person's Office programs. */
export interface OfficeAddin {
  status(): Promise<OfficeAddinStatus>;
  setEnabled(enabled: boolean): Promise<OfficeAddinStatus>;
  /** Registers an enabled add-in anew for this version of the program. */
  refresh(): Promise<void>;
}

export type OfficeAddins = Readonly<Record<'word' | OfficeApplication, OfficeAddin>>;

/** Documents that are open in the person's own programs. */
export interface OpenDocuments {
  goToCell(link: CellLink): Promise<Result<null>>;
}

/** Where the system has no Office that could be connected. */
export const absentOfficeAddins: OfficeAddins = {
  word: absentAddin('Word'),
  excel: absentAddin('Excel'),
  powerpoint: absentAddin('PowerPoint'),
};

function absentAddin(program: string): OfficeAddin {
  const status: OfficeAddinStatus = {
    state: 'unavailable',
    registered: false,
    message: `${program} подключается к Orvanta только на Windows.`,
  };
  return {
    status: async () => status,
    async setEnabled(enabled) {
      if (enabled) throw new Error(`${program} can't be connected on this system`);
      return status;
    },
    async refresh() {},
  };
}
