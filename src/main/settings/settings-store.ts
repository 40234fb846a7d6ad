import { dirname } from 'node:path';
import { isJsonObject, type JsonObject } from '../../contract/json-object.ts';
import { isAccountId } from '../../shared/account-id.ts';
import { jsonObjectIn } from '../../shared/json-object-in.ts';
import { readThemeChoice, type ThemeChoice } from '../../shared/theme.ts';
import { makePrivateDirectory, writeFileAtomic } from '../data-folder/private-files.ts';
import { readIfPresent } from '../data-folder/read-if-present.ts';
import { setAside } from '../data-folder/stored-json.ts';
import type { Logger } from '../log/logger.ts';
import { isZoomLevel } from './zoom-level.ts';

/** Where error reports go, as the organisation's server last said. */
export interface TelemetrySettings {
  readonly dsn: string;
  readonly telemetryEnabled: boolean;
  readonly environment: string;
  readonly release: string;
}

export interface BlenderSettings {
  readonly enabled: boolean;
  readonly executable: string | null;
}

/** What the person or the program has settled for this device; absent means the owner's default. */
export interface AppSettings {
  readonly serverUrl?: string | undefined;
  readonly recentServers?: readonly string[] | undefined;
  readonly telemetry?: TelemetrySettings | undefined;
  /** The account whose stores lie directly in the data folder. */
  readonly sharedLayoutOwner?: string | undefined;
  readonly lastAccount?: string | undefined;
  /** Whose the last session was that the server knew; the token itself is kept elsewhere. */
  readonly lastSession?: { readonly account: string; readonly tokenDigest: string } | undefined;
  /** As far as it was typed by somebody who hasn't signed in yet. */
  readonly signInEmail?: string | undefined;
  readonly theme?: ThemeChoice | undefined;
  readonly backgroundHintShown?: true | undefined;
  readonly blender?: BlenderSettings | undefined;
  readonly zoomLevel?: number | undefined;
}

export const SETTINGS_FILE_NAME = 'settings.json';

/** The only one to write `settings.json`: whoever settles something for this device calls `update`. */
export interface SettingsStore {
  /** Reads the file anew and changes nothing. Never throws: what can't be read counts as absent. */
  read(): AppSettings;
  /** Lays the fields over those stored; an undefined one is dropped. Fails when the file can't be read or written. */
  update(partial: AppSettings): AppSettings;
}

export function createSettingsStore({ file, logger }: { file: string; logger: Logger }): SettingsStore {
  /** A damaged file may hold the only note of the server and of who owns the old stores: it is kept beside. */
  const keepDamaged = () => {
    const aside = setAside(file);
    logger.warn('Settings file could not be understood; it was set aside and the defaults are used', { aside });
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
      makePrivateDirectory(dirname(file));
      writeFileAtomic(file, `${JSON.stringify(next, null, 2)}\n`);
      return next;
    },
  };
}

/** How each setting is read; what doesn't pass counts as absent. The order is that of the file. */
const READERS: { readonly [Name in keyof AppSettings]-?: (value: unknown) => AppSettings[Name] } = {
  serverUrl: (value) => (isText(value) ? value : undefined),
  recentServers: (value) => (Array.isArray(value) ? value.filter(isText) : undefined),
  telemetry: readTelemetry,
  sharedLayoutOwner: (value) => (isAccountId(value) ? value : undefined),
  lastAccount: (value) => (isAccountId(value) ? value : undefined),
  lastSession: readSession,
  signInEmail: (value) => (isText(value) ? value : undefined),
  theme: (value) => (value === undefined ? undefined : readThemeChoice(value)),
  backgroundHintShown: (value) => (value === true ? value : undefined),
  blender: (value) =>
    isJsonObject(value)
      ? { enabled: value.enabled === true, executable: isText(value.executable) ? value.executable : null }
      : undefined,
  zoomLevel: (value) => (isZoomLevel(value) ? value : undefined),
};

function readAppSettings(stored: JsonObject): AppSettings {
  const settings = Object.entries(READERS).map(([name, read]) => [name, read(stored[name])] as const);
  return Object.fromEntries(settings.filter(([, value]) => value !== undefined));
}

function readSession(value: unknown): AppSettings['lastSession'] {
  if (!isJsonObject(value)) return undefined;
  const { account, tokenDigest } = value;
  return isAccountId(account) && isText(tokenDigest) ? { account, tokenDigest } : undefined;
}

/** Only as a whole: half a receiver is none. */
function readTelemetry(value: unknown): TelemetrySettings | undefined {
  if (!isJsonObject(value)) return undefined;
  const { dsn, telemetryEnabled, environment, release } = value;
  if (!isText(dsn) || !isText(environment) || !isText(release) || typeof telemetryEnabled !== 'boolean')
    return undefined;
  return { dsn, telemetryEnabled, environment, release };
}

function isText(value: unknown): value is string {
  return typeof value === 'string';
}
