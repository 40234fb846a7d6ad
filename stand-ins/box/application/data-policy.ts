/*
 * Keeps the organisation's data policy as one JSON text in a single row of the "box" table. A read
 * lays the stored settings over unset ones and adds the fixed defaults. A change reads, merges the
 * patch, replaces the row and reads again.
 */
import type { DataPolicyPatch, DataPolicySettings, DataPolicyView } from '../../../src/contract/data-policy.ts';
import type { BoxDatabase } from '../storage/box-database.ts';

const POLICY = 'data policy';
const GIB = 1024 ** 3;

const NOTHING_SET: DataPolicySettings = {
  htmlRowsForbidden: false,
  recordsExportForbidden: false,
  failureReporterEnabled: false,
  dynamicToolSearch: false,
  orphanDays: null,
  trashDays: null,
  maxLiveKernels: null,
  cpuSecondsPerDay: null,
  storageBytes: null,
};

const DEFAULTS: DataPolicyView['defaults'] = {
  orphanDays: 90,
  trashDays: 30,
  maxLiveKernels: 2,
  cpuSecondsPerDay: 3600,
  storageBytes: 5 * GIB,
};

/** What the organisation lets its people export, how long it keeps things and how much each person may use. */
export function readDataPolicy(database: BoxDatabase): DataPolicyView {
  const row = database.first<{ value: string }>('SELECT value FROM box WHERE name = ?', POLICY);
  // Without a row the middle spread adds nothing, so each setting stays unset. The defaults come
  // last, so a stored member of that name can't replace them.
  return { ...NOTHING_SET, updatedAtMs: null, ...(row && JSON.parse(row.value)), defaults: DEFAULTS };
}

export function changeDataPolicy(database: BoxDatabase, patch: DataPolicyPatch): DataPolicyView {
  // The defaults are taken out here so that they aren't stored with the settings.
  const { defaults: _, ...settings } = readDataPolicy(database);
  const changed = { ...settings, ...patch, updatedAtMs: Date.now() };
  database.run('INSERT OR REPLACE INTO box VALUES (?, ?)', POLICY, JSON.stringify(changed));
  return readDataPolicy(database);
}
