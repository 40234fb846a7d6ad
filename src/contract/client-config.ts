import { z } from 'zod';
import { acceptedDocumentMimesSchema } from './documents.ts';
import { WIRE_VERSION } from './versions.ts';

/** Folder of the application's updates on the server. */
export const DESKTOP_UPDATE_FEED_PATH = `/${WIRE_VERSION}/desktop/update`;
export const CLIENT_VERSION_HEADER = 'x-orvanta-client-version';

/** First version of the application that takes part in the search for skills. */
export const SEARCH_MIN_CLIENT_VERSION = '0.28.0';

/** What the server can do. The fields with a default are missing in answers of older servers. */
export const clientConfigSchema = z.object({
  /** Where error reports go; may be empty. */
  dsn: z.string(),
  telemetryEnabled: z.boolean(),
  environment: z.string(),
  release: z.string(),
  acceptedDocumentMimes: acceptedDocumentMimesSchema,
  failureReporterEnabled: z.boolean().default(false),
  /** Holds only for clients that pass `clientSupportsSearch`. */
  dynamicToolSearch: z.boolean().default(false),
});
export type ClientConfig = z.infer<typeof clientConfigSchema>;

export function versionParts(version: string): [major: number, minor: number, patch: number] | null {
  const match = /^(\d+)\.(\d+)\.(\d+)/.exec(version.trim());
  return match && [Number(match[1]), Number(match[2]), Number(match[3])];
}

export function clientSupportsSearch(version: string | null | undefined): boolean {
  const parts = versionParts(version ?? '');
  const needed = versionParts(SEARCH_MIN_CLIENT_VERSION);
  if (!parts || !needed) return false;
  const decisive = needed.findIndex((number, place) => parts[place] !== number);
  return decisive === -1 || parts[decisive]! > needed[decisive]!;
}
