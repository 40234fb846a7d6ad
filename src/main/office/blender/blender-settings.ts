import type { BlenderSettings, SettingsStore } from '../../settings/settings-store.ts';

const DEFAULTS: BlenderSettings = { enabled: false, executable: null };

export interface BlenderSettingsStore {
  read(): BlenderSettings;
  update(change: Partial<BlenderSettings>): void;
}

/** The settings store replaces whole fields; this one keeps what a change doesn't name. */
export function createBlenderSettings(settings: Pick<SettingsStore, 'read' | 'update'>): BlenderSettingsStore {
  const read = () => ({ ...DEFAULTS, ...settings.read().blender });
  return {
    read,
    update: (change) => void settings.update({ blender: { ...read(), ...change } }),
  };
}
