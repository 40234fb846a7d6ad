import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { isAccountId } from '../../shared/account-id.ts';
import { jsonObjectIn } from '../../shared/json-object-in.ts';
import { checkAccountId } from '../data-folder/account-paths.ts';
import { writeFileAtomic } from '../data-folder/private-files.ts';
import { readIfPresent } from '../data-folder/read-if-present.ts';
import type { SettingsStore } from '../settings/settings-store.ts';

const MARKER_FILE = 'shared-layout.json';

/** What lay directly in the data folder before accounts had folders of their own. */
const SHARED_LAYOUT_ENTRIES = [
  'engine',
  'forks.json',
  'pending-deletions.json',
  'thread-ledger.json',
  'skill-prefs.json',
  'browser-reads.json',
  'bug-reports',
];

type SharedLayoutSettings = Pick<SettingsStore, 'read' | 'update'>;

/** Notes that one account's stores lie directly in the data folder; the first account to sign in will own them. */
export function markSharedLayout(dataFolder: string): void {
  if (hasSharedLayout(dataFolder)) return;
  if (SHARED_LAYOUT_ENTRIES.some((entry) => existsSync(join(dataFolder, entry)))) writeMarker(dataFolder, {});
}

export function hasSharedLayout(dataFolder: string): boolean {
  return readMarker(dataFolder) !== null;
}

/** Who owns the stores in the data folder itself, now that this account signs in; null where there are none. */
export function claimSharedLayout(
  dataFolder: string,
  accountId: string,
  settings: SharedLayoutSettings,
): string | null {
  checkAccountId(accountId);
  const marker = readMarker(dataFolder);
  if (marker?.owner) return marker.owner;
  const { sharedLayoutOwner } = settings.read();
  if (!sharedLayoutOwner && !marker) return null;
  const owner = sharedLayoutOwner ?? accountId;
  writeMarker(dataFolder, { owner });
  if (!sharedLayoutOwner) settings.update({ sharedLayoutOwner: owner });
  return owner;
}

export function recordedSharedLayoutOwner(dataFolder: string, settings: Pick<SettingsStore, 'read'>): string | null {
  return readMarker(dataFolder)?.owner ?? settings.read().sharedLayoutOwner ?? null;
}

interface Marker {
  readonly owner?: string;
}

/** A marker that is damaged still says that there is a shared layout. */
function readMarker(dataFolder: string): Marker | null {
  const text = readIfPresent(join(dataFolder, MARKER_FILE));
  if (text === null) return null;
  const owner = jsonObjectIn(text)?.owner;
  return isAccountId(owner) ? { owner } : {};
}

function writeMarker(dataFolder: string, marker: Marker): void {
  writeFileAtomic(join(dataFolder, MARKER_FILE), `${JSON.stringify({ sharedLayout: true, ...marker })}\n`);
}
