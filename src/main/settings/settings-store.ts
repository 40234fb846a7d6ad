import { dirname } from 'node:path';
import { jsonObjectIn } from '../../shared/json-object-in.ts';
import { makePrivateDirectory, writeFileAtomic } from '../data-folder/private-files.ts';
import { readIfPresent } from '../data-folder/read-if-present.ts';
import { setAside } from '../data-folder/stored-json.ts';
import type { Logger } from '../log/logger.ts';
import { type AppSettings, readAppSettings } from './app-settings.ts';

export interface SettingsStore {
  /** Reads the file anew and changes nothing. Never throws: what can't be read counts as absent. */
  read(): AppSettings;
  /** Lays the fields over those stored; an undefined one is dropped. Fails when the file can't be read or written. */
  update(partial: AppSettings): AppSettings;
  /** Makes this the whole file. */
  write(settings: AppSettings): void;
}

export function createSettingsStore({ file, logger }: { file: string; logger: Logger }): SettingsStore {
  /** A damaged file may hold the only note of the server and of who owns the old stores: it is kept beside. */
  const keepDamaged = () => {
    const aside = setAside(file);
    logger.warn('Settings file could not be understood; it was set aside and the defaults are used', { aside });
  };

  const write = (settings: AppSettings) => {
    makePrivateDirectory(dirname(file));
    writeFileAtomic(file, `${JSON.stringify(settings, null, 2)}\n`);
  };

  return {
    read() {
      try {
        return readAppSettings(jsonObjectIn(readIfPresent(file) ?? '') ?? {});
      } catch {
        return {};
      }
    },
    update(partial) {
      const text = readIfPresent(file);
      const stored = text === null ? {} : jsonObjectIn(text);
      if (!stored) keepDamaged();
      const next = { ...readAppSettings(stored ?? {}), ...partial };
      write(next);
      return next;
    },
    write,
  };
}
