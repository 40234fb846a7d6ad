/*
 * Keeps the organisation's data policy as one JSON row of the box table, and a log of exports
 * beside it, both open to administrators. A read lays the stored settings over the unset ones and
 * adds the defaults separately; a change reads, merges, writes and reads again. Exports are noted
 * through noteExport and listed with the person's details joined in.
 */
import {
  type DataPolicyPatch,
  type DataPolicySettings,
  type DataPolicyView,
  dataPolicyPatchSchema,
  dataPolicyViewSchema,
  type ExportEvent,
  exportEventListViewSchema,
  exportEventQuerySchema,
} from '../../../src/contract/data-policy.ts';
import { WIRE_VERSION } from '../../../src/contract/versions.ts';
import type { Routes } from '../../local-server.ts';
import type { BoxParts } from '../box-parts.ts';
import type { BoxDatabase } from '../storage/box-database.ts';
import { newIdentifier } from '../storage/new-identifier.ts';

export function dataPolicyRoutes({ database, routes }: BoxParts): Routes {
  const policy = `/${WIRE_VERSION}/admin/data-policy`;
  return {
    [`GET ${policy}`]: routes.forAdministrators({ answer: dataPolicyViewSchema }, () => readDataPolicy(database)),
    [`PATCH ${policy}`]: routes.forAdministrators(
      { body: dataPolicyPatchSchema, answer: dataPolicyViewSchema },
      ({ body }) => changeDataPolicy(database, body),
    ),
    [`GET /${WIRE_VERSION}/admin/export-events`]: routes.forAdministrators(
      { query: exportEventQuerySchema, answer: exportEventListViewSchema },
      ({ query }) => ({ items: readExports(database, query.limit) }),
    ),
  };
}

/**
 * The policy's key in the box table; under another name a stored policy would no longer be found.
 */
const POLICY = 'data policy';
const GIB = 1024 ** 3;

/**
 * A null here means that the organisation has set no number; the one in DEFAULTS goes out beside
 * it, so a reader can tell a chosen value from a default.
 */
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

/**
 * The storage comes to 5 × 1,073,741,824 = 5,368,709,120 bytes.
 */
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
  // Without a row the spread adds nothing, and updatedAtMs stays null. A setting missing from an
  // older row comes from NOTHING_SET. The defaults are last, so nothing stored can replace them.
  return { ...NOTHING_SET, updatedAtMs: null, ...(row && JSON.parse(row.value)), defaults: DEFAULTS };
}

function changeDataPolicy(database: BoxDatabase, patch: DataPolicyPatch): DataPolicyView {
  // The defaults are taken out before saving, so a later change to DEFAULTS also shows in a box
  // with a stored policy.
  const { defaults: _, ...settings } = readDataPolicy(database);
  // Merged key by key: over a stored trashDays of 14, { trashDays: null } saves null, while a
  // patch without that key keeps the 14.
  const changed = { ...settings, ...patch, updatedAtMs: Date.now() };
  database.run('INSERT OR REPLACE INTO box VALUES (?, ?)', POLICY, JSON.stringify(changed));
  return readDataPolicy(database);
}

/** Notes that somebody has been given an organisation's records as a file. */
export function noteExport(
  database: BoxDatabase,
  personId: string,
  event: Omit<ExportEvent, 'id' | 'atMs' | 'user'>,
): void {
  // Only the person's id is kept, so the list shows the email and name they have when it is read.
  database.run('INSERT INTO exports VALUES (?, ?, ?, ?)', newIdentifier(), Date.now(), personId, JSON.stringify(event));
}

/** The latest first. */
function readExports(database: BoxDatabase, limit: number): ExportEvent[] {
  // The rowid settles the order of exports from the same millisecond, later ones first. The join
  // leaves out an export whose person has no row. The columns are laid over the parsed event, so
  // they win over keys of the same name.
  return database
    .all<{ id: string; at_ms: number; person_id: string; email: string; name: string; event: string }>(
      `SELECT exports.id, at_ms, person_id, email, name, event FROM exports JOIN people ON people.id = person_id
       ORDER BY at_ms DESC, exports.rowid DESC LIMIT ?`,
      limit,
    )
    .map(({ id, at_ms, person_id, email, name, event }) => ({
      ...JSON.parse(event),
      id,
      atMs: at_ms,
      user: { id: person_id, email, name },
    }));
}
