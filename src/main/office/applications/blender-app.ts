/*
 * Describes the connection to Blender and supplies the version for systems where there is none.
 * That version holds no state: it reports one constant status, and only an attempt to turn it on
 * fails.
 */
import type { BlenderStatus, BlenderSwitch } from '../../../shared/local-applications.ts';

export interface BlenderApp {
  enabled(): boolean;
  status(): BlenderStatus | Promise<BlenderStatus>;
  setEnabled(enabled: boolean): Promise<BlenderSwitch>;
  recheck(): BlenderStatus | Promise<BlenderStatus>;
  chooseExecutable(path: string): Promise<BlenderSwitch>;
}

/** Blender scripts that the person has approved. */
export interface ScriptApprovals {
  grant(script: string): void;
  revoke(script: string): void;
}

const UNAVAILABLE: BlenderStatus = {
  state: 'unavailable',
  enabled: false,
  message: 'Blender подключается к Orvanta только на Windows.',
  verified: false,
};

/** Where the system has no Blender that could be connected. */
export const absentBlender: BlenderApp = {
  enabled: () => false,
  status: () => UNAVAILABLE,
  async setEnabled(enabled) {
    // Turning it off succeeds, since it is off already; only turning it on has to be reported as
    // impossible.
    if (enabled) throw new Error("Blender can't be connected on this system");
    return UNAVAILABLE;
  },
  recheck: () => UNAVAILABLE,
  chooseExecutable: async () => UNAVAILABLE,
};
