/*
 * Reads the switches for the document tools into a plain record, and compares two such records to
 * tell whether a running engine is out of date.
 */
import { NO_OFFICE_APPS } from '../skills/system-skills.ts';
import type { OfficeApps, SupervisorOptions } from './supervisor-options.ts';

type DocumentSwitches = Pick<SupervisorOptions, 'hubEnabled' | 'documentsEnabled' | 'officeAppsEnabled'>;

/** The tools for open documents that an engine has, or should have. */
export interface DocumentTools extends OfficeApps {
  readonly hub: boolean;
  readonly documents: boolean;
}

export async function readDocumentTools(switches: DocumentSwitches): Promise<DocumentTools> {
  // A missing switch, or one that yields null, counts as on; `documents` then follows the hub, so
  // a hub that is off turns both off.
  const hub = (await switches.hubEnabled?.()) ?? true;
  const documents = (await switches.documentsEnabled?.()) ?? hub;
  return { hub, documents, ...(await readOfficeApps(switches)) };
}

export async function readOfficeApps({ officeAppsEnabled }: DocumentSwitches): Promise<OfficeApps> {
  const { spreadsheets, presentations } = (await officeAppsEnabled?.()) ?? NO_OFFICE_APPS;
  return { spreadsheets, presentations };
}

/**
 * A field added to `DocumentTools` must be compared here too, or its change triggers no restart.
 */
export function sameDocumentTools(one: DocumentTools, other: DocumentTools): boolean {
  return (
    one.hub === other.hub &&
    one.documents === other.documents &&
    one.spreadsheets === other.spreadsheets &&
    one.presentations === other.presentations
  );
}
