import { z } from 'zod';
import { accountIdSchema } from '../../contract/fields.ts';
import { isJsonObject, type JsonObject } from '../../contract/json-object.ts';
import { readThemeChoice, type ThemeChoice } from '../../shared/theme.ts';
import { isZoomLevel } from './zoom-level.ts';

const telemetrySettingsSchema = z.object({
  dsn: z.string(),
  telemetryEnabled: z.boolean(),
  environment: z.string(),
  release: z.string(),
});

/** Where error reports go, as the organisation's server last said. */
export type TelemetrySettings = Readonly<z.infer<typeof telemetrySettingsSchema>>;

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
  readonly theme?: ThemeChoice | undefined;
  readonly backgroundHintShown?: true | undefined;
  readonly blender?: BlenderSettings | undefined;
  readonly zoomLevel?: number | undefined;
}

/** How each setting is read; what doesn't pass counts as absent. The order is that of the file. */
const READERS: { readonly [Name in keyof AppSettings]-?: (value: unknown) => AppSettings[Name] } = {
  serverUrl: (value) => (isText(value) ? value : undefined),
  recentServers: (value) => (Array.isArray(value) ? value.filter(isText) : undefined),
  telemetry: readTelemetry,
  sharedLayoutOwner: (value) => accountIdSchema.safeParse(value).data,
  lastAccount: (value) => accountIdSchema.safeParse(value).data,
  theme: (value) => (value === undefined ? undefined : readThemeChoice(value)),
  backgroundHintShown: (value) => (value === true ? value : undefined),
  blender: (value) =>
    isJsonObject(value)
      ? { enabled: value.enabled === true, executable: isText(value.executable) ? value.executable : null }
      : undefined,
  zoomLevel: (value) => (isZoomLevel(value) ? value : undefined),
};

export function readAppSettings(stored: JsonObject): AppSettings {
  const settings = Object.entries(READERS).map(([name, read]) => [name, read(stored[name])] as const);
  return Object.fromEntries(settings.filter(([, value]) => value !== undefined));
}

/** Only as a whole: half a receiver is none. */
function readTelemetry(value: unknown): TelemetrySettings | undefined {
  return telemetrySettingsSchema.safeParse(value).data;
}

function isText(value: unknown): value is string {
  return typeof value === 'string';
}
