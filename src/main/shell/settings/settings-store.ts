/*
 * Keeps the settings in one JSON file that is read anew on each call, with nothing cached. Reading
 * and updating share one loader, which takes a missing file as empty and moves away one that holds
 * no JSON object. They part where loading fails: a read falls back to the defaults, an update
 * passes the error on before it writes.
 */
import { readFileSync, renameSync } from 'node:fs';
import { dirname } from 'node:path';
import { isJsonObject } from '../../../contract/json-object.ts';
import { readThemeChoice, type ThemeChoice } from '../../../shared/theme.ts';
import { makePrivateDirectory, writeFileAtomic } from '../data-folder/private-files.ts';
import type { Logger } from '../log/logger.ts';

export interface AppSettings {
  readonly serverUrl?: string;
  readonly theme?: ThemeChoice;
}

export interface SettingsStore {
  /** Never throws: what can't be read counts as absent. */
  read(): AppSettings;
  /** Lays the fields over those stored; fails when the file can't be written. */
  update(partial: AppSettings): AppSettings;
}

export function createSettingsStore({ file, logger }: { file: string; logger: Logger }): SettingsStore {
  /** The person's own words may be all that is left of a damaged file: kept beside, never overwritten. */
  const setAside = () => {
    // The time in the name keeps a later damaged file from replacing an earlier one.
    const aside = `${file}.damaged-${Date.now()}`;
    renameSync(file, aside);
    logger.warn('Settings file could not be understood; it was set aside and the defaults are used', { aside });
  };

  const load = (): AppSettings => {
    const text = textOf(file);
    if (text === null) return {};
    const stored = parsed(text);
    if (stored) return knownFields(stored);
    // When the rename fails, the error leaves the loader, so an update stops before it could
    // overwrite the damaged file.
    setAside();
    return {};
  };

  return {
    read() {
      try {
        return load();
      } catch (error) {
        logger.warn('Settings file could not be read; the defaults are used', { error });
        return {};
      }
    },
    update(partial) {
      // A field given as undefined replaces the stored one and is then left out of the JSON, which
      // removes it. Unknown fields in the file are lost here too, since the loader drops them.
      const next = { ...load(), ...partial };
      makePrivateDirectory(dirname(file));
      writeFileAtomic(file, `${JSON.stringify(next, null, 2)}\n`);
      return next;
    },
  };
}

function textOf(file: string): string | null {
  try {
    return readFileSync(file, 'utf8');
  } catch (error) {
    // Only a missing file counts as empty. If a denied read did as well, an update would write
    // over settings that it never saw.
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null;
    throw error;
  }
}

function parsed(text: string): Readonly<Record<string, unknown>> | null {
  try {
    const value: unknown = JSON.parse(text);
    // Valid JSON of another shape, such as a bare number, counts as damaged too.
    return isJsonObject(value) ? value : null;
  } catch {
    return null;
  }
}

/**
 * A serverUrl of the wrong type is dropped without a warning, and the file is not set aside for
 * it.
 */
function knownFields({ serverUrl, theme }: Readonly<Record<string, unknown>>): AppSettings {
  return {
    ...(typeof serverUrl === 'string' && { serverUrl }),
    ...(theme !== undefined && { theme: readThemeChoice(theme) }),
  };
}
