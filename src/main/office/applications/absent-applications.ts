import type { BlenderStatus, OfficeAddinStatus } from '../../../shared/local-applications.ts';
import type { BlenderApp, OfficeAddin, OfficeAddins } from '../../shell/neighbours.ts';

/** Where the system has none of the programs that the agent can work in. */
export const absentOfficeAddins: OfficeAddins = {
  word: absentAddin('Word'),
  excel: absentAddin('Excel'),
  powerpoint: absentAddin('PowerPoint'),
};

const BLENDER_STATUS: BlenderStatus = {
  state: 'unavailable',
  enabled: false,
  message: 'Blender подключается к Orvanta только на Windows.',
  verified: false,
};

export const absentBlender: BlenderApp = {
  enabled: () => false,
  status: () => BLENDER_STATUS,
  async setEnabled(enabled) {
    // Enabling rejects, so the caller can't take it for done; disabling succeeds, as it is already
    // off.
    if (enabled) throw notHere('Blender');
    return BLENDER_STATUS;
  },
  recheck: () => BLENDER_STATUS,
  chooseExecutable: async () => BLENDER_STATUS,
};

function absentAddin(program: string): OfficeAddin {
  const status: OfficeAddinStatus = {
    state: 'unavailable',
    message: `${program} подключается к Orvanta только на Windows.`,
  };
  return {
    status: async () => status,
    async setEnabled(enabled) {
      if (enabled) throw notHere(program);
      return status;
    },
    // Resolves without doing anything, so callers may refresh on every system without asking
    // first.
    async refresh() {},
  };
}

function notHere(program: string): Error {
  return new Error(`${program} can't be connected on this system`);
}
