/*
 * Keeps dashboards and their numbered versions in the box's database. A dashboard's row holds what
 * lists show, while each version's row holds the spec and its results as JSON text. Saving adds or
 * replaces a version, then copies the title from its spec to the dashboard and clears the
 * attention mark, all in one transaction. Reading by person goes through the dashboard's row, and
 * versions are reached from the summary found there.
 */
import { randomUUID } from 'node:crypto';
import {
  type ArtifactAttention,
  type ArtifactNewVersion,
  type ArtifactRefresh,
  type ArtifactSummary,
  type ArtifactVersionSummary,
  artifactVersionParamSchema,
} from '../../../src/contract/artifacts.ts';
import type { JsonObject } from '../../../src/contract/json-object.ts';
import { isArtifactSpecV2 } from '../../../src/dashboard-spec/version-2/spec-v2.ts';
import type { BoxDatabase } from '../storage/box-database.ts';

const UNTITLED = 'Дашборд';

interface Content {
  readonly spec: JsonObject;
  readonly sliceResults: JsonObject | null;
}
export type StoredVersion = ArtifactVersionSummary & Content & { readonly refresh: ArtifactRefresh | null };
type VersionDraft = Pick<ArtifactNewVersion, 'label' | 'threadId' | 'turnId' | 'parent'> &
  Content & { readonly refresh?: ArtifactRefresh };

export interface StoredDashboards {
  /** The last changed first. */
  list(personId: string, limit: number): ArtifactSummary[];
  find(personId: string, id: string | undefined): ArtifactSummary | null;
  versions(dashboard: ArtifactSummary): ArtifactVersionSummary[];
  /**
   * Doesn't check whose dashboard it is: the summary should come from a lookup by person.
   */
  version(dashboard: ArtifactSummary, n: number): StoredVersion | null;
  /** The version that a request's path names. */
  versionAt(personId: string, path: Readonly<Record<string, string>>): StoredVersion | null;
  /** Makes a new dashboard of the draft unless one is given. What needed attention no longer does. */
  save(personId: string, dashboard: ArtifactSummary | null, draft: VersionDraft): ArtifactSummary;
  setAttention(dashboard: ArtifactSummary, attention: ArtifactAttention): void;
}

/**
 * Ends in its WHERE clause so that callers can append a condition or an order; the person's id is
 * the first parameter.
 */
const SUMMARY = `
  SELECT id, 'dashboard' AS kind, title, thread_id AS sourceThreadId, created_ms AS createdAtMs,
    updated_ms AS updatedAtMs, attention, (SELECT max(n) FROM dashboard_versions WHERE dashboard_id = dashboards.id) AS headVersion
  FROM dashboards WHERE person_id = ?`;
const VERSION_FIELDS = 'id, n, parent, label, thread_id AS threadId, created_ms AS createdAtMs';

type SummaryRow = ArtifactSummary & { readonly attention: string | null };
const summaryOf = (row: SummaryRow): ArtifactSummary => ({
  ...row,
  attention: row.attention && JSON.parse(row.attention),
});

export function createStoredDashboards(database: BoxDatabase): StoredDashboards {
  const find: StoredDashboards['find'] = (personId, id = '') => {
    const row = database.first<SummaryRow>(`${SUMMARY} AND id = ?`, personId, id);
    return row ? summaryOf(row) : null;
  };

  const version: StoredDashboards['version'] = ({ id }, n) => {
    // A refresh that is NULL in the database is read as the JSON text "null", so all three columns
    // go through the same parsing.
    const row = database.first<ArtifactVersionSummary & Record<'spec' | 'sliceResults' | 'refresh', string>>(
      `SELECT ${VERSION_FIELDS}, spec, slice_results AS sliceResults, coalesce(refresh, 'null') AS refresh
       FROM dashboard_versions WHERE dashboard_id = ? AND n = ?`,
      id,
      n,
    );
    if (!row) return null;
    const [spec, sliceResults, refresh] = [row.spec, row.sliceResults, row.refresh].map((text) => JSON.parse(text));
    return { ...row, spec, sliceResults, refresh };
  };

  const addVersion = (id: string, { spec, sliceResults, label, threadId, turnId, parent, refresh }: VersionDraft) => {
    const head = database.first<{ n: number; parent: number | null; turn_id: string | null }>(
      'SELECT n, parent, turn_id FROM dashboard_versions WHERE dashboard_id = ? ORDER BY n DESC LIMIT 1',
      id,
    );
    // One turn makes one version of a dashboard that the box computes.
    const isSameTurn = turnId !== undefined && head?.turn_id === turnId && isArtifactSpecV2(spec);
    // With head version 3, a save from the same turn writes 3 again and keeps its parent;
    // otherwise version 4 is made, with 3 as its parent unless the draft names another. The first
    // version is 1 and has a null parent by default.
    const place = isSameTurn ? head : { n: (head?.n ?? 0) + 1, parent: parent ?? head?.n ?? null };
    const now = Date.now();
    // Values go in by position, so their order must match the table's columns. A replaced version
    // also gets a new id and creation time.
    database.run(
      'INSERT OR REPLACE INTO dashboard_versions VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)',
      ...([id, place.n, randomUUID(), place.parent, label ?? null, threadId ?? null, turnId ?? null, now] as const),
      JSON.stringify(spec),
      JSON.stringify(sliceResults),
      refresh ? JSON.stringify(refresh) : null,
    );
    database.run(
      'UPDATE dashboards SET title = ?, updated_ms = ?, attention = NULL WHERE id = ?',
      titleOf(spec),
      now,
      id,
    );
  };

  return {
    find,
    version,
    // Of dashboards changed in the same millisecond, the one with the higher rowid comes first.
    list: (personId, limit) =>
      database
        .all<SummaryRow>(`${SUMMARY} ORDER BY updated_ms DESC, rowid DESC LIMIT ?`, personId, limit)
        .map(summaryOf),
    versions: ({ id }) =>
      database.all(`SELECT ${VERSION_FIELDS} FROM dashboard_versions WHERE dashboard_id = ? ORDER BY n`, id),
    versionAt(personId, { artifactId, n }) {
      // The lookup by person comes first, so another person's dashboard gives null, just as an
      // unknown one or a malformed number does.
      const dashboard = find(personId, artifactId);
      const number = artifactVersionParamSchema.safeParse(n);
      return dashboard && number.success ? version(dashboard, number.data) : null;
    },
    save: (personId, dashboard, draft) =>
      database.atomically(() => {
        const id = dashboard?.id ?? randomUUID();
        const now = Date.now();
        if (!dashboard) {
          const { threadId = null } = draft;
          // The title is empty only until addVersion sets it from the spec. The row must exist by
          // then, since that step merely updates it.
          database.run('INSERT INTO dashboards VALUES (?, ?, ?, ?, ?, ?, NULL)', id, personId, '', threadId, now, now);
        }
        addVersion(id, draft);
        return find(personId, id)!;
      }),
    // Leaves the time of the last change alone, so the dashboard keeps its place in the list.
    setAttention: ({ id }, attention) =>
      void database.run('UPDATE dashboards SET attention = ? WHERE id = ?', JSON.stringify(attention), id),
  };
}

/**
 * A title that is missing, blank or not a string gives way to the default; others are trimmed.
 */
const titleOf = ({ title }: JsonObject) => (typeof title === 'string' && title.trim()) || UNTITLED;
