/*
 * Answers the requests that list, read, create and extend dashboards. Handlers look a dashboard up
 * together with the id of the person, so one that belongs to somebody else is refused as not
 * found. Both POST routes end in save, which reads the draft, counts it, refuses it if there are
 * errors and only then writes. A version is sent through viewOf, which adds the present state of
 * its datasets, as their files may have gone since it was saved.
 */
import {
  type ArtifactDatasetParts,
  type ArtifactNewVersion,
  type ArtifactSummary,
  type ArtifactVersionView,
  artifactCreateSchema,
  artifactListQuerySchema,
  artifactListViewSchema,
  artifactNewVersionSchema,
  artifactVersionListViewSchema,
  artifactVersionViewSchema,
  artifactViewSchema,
} from '../../../src/contract/artifacts.ts';
import { WIRE_VERSION } from '../../../src/contract/versions.ts';
import { MAX_REPORTED_ERRORS } from '../../../src/dashboard-spec/spec-errors.ts';
import type { Routes } from '../../local-server.ts';
import type { BoxParts } from '../box-parts.ts';
import type { BoxDatabase } from '../storage/box-database.ts';
import { countDashboard, NOTHING_TO_COUNT } from './count-dashboard.ts';
import { inSteps } from './in-steps.ts';
import { readDraft } from './read-draft.ts';
import { refuseDashboard } from './refuse-dashboard.ts';
import { createStoredDashboards, type StoredVersion } from './stored-dashboards.ts';
import { addDataset, type DatasetPart, datasetsOf } from './stored-datasets.ts';

const DASHBOARDS = `/${WIRE_VERSION}/artifacts`;
const DASHBOARD = `${DASHBOARDS}/{artifactId}`;

export function dashboardRoutes({ database, routes }: BoxParts): Routes {
  const dashboards = createStoredDashboards(database);

  const viewOf = (personId: string, version: StoredVersion): ArtifactVersionView => {
    const { kept, deleted } = datasetsOf(database, personId, version.spec);
    // Tells why there are no rows, and is used only when no dataset is kept that has them. One
    // whose origin is passport doesn't count as having rows.
    const withoutRows = deleted ? 'source_deleted' : 'unavailable';
    return {
      ...version,
      records: kept.some(({ origin }) => origin !== 'passport') ? 'available' : withoutRows,
      origins: Object.fromEntries(kept.map(({ id, origin }) => [id, origin])),
      parts: Object.fromEntries(
        kept.flatMap(({ id, title, parts }) => (parts ? [[id, partsView(database, title, parts)]] : [])),
      ),
    };
  };
  // Relies on headVersion naming a stored version; the ! only quiets the type check.
  const headOf = (personId: string, artifact: ArtifactSummary) => ({
    artifact,
    version: viewOf(personId, dashboards.version(artifact, artifact.headVersion)!),
  });

  /** Saves the draft as a new dashboard, or as the next version of the given one. */
  const save = async (personId: string, body: ArtifactNewVersion, dashboard: ArtifactSummary | null) => {
    // Without a parent in the body the draft follows the newest version. For a new dashboard this
    // is null, and the refusal below is skipped.
    const before = dashboard && dashboards.version(dashboard, body.parent ?? dashboard.headVersion);
    if (dashboard && !before) return refuseDashboard('parent_not_found');
    // The spec before is needed for a body that carries a patch of one block instead of a whole
    // spec.
    const read = readDraft(database, personId, body, before?.spec ?? null);
    if (!read.ok) return refuseDashboard('invalid_spec', read.errors);
    const { draft, faults, repaired, cut } = read;
    // Counting may take long and pauses for others, so it is finished before the writing below
    // begins. A draft without datasets has nothing to count.
    const counted = draft.datasets ? await inSteps(countDashboard(draft)) : NOTHING_TO_COUNT;
    const { sliceResults, notes } = counted;
    // Faults of the draft come first, so when there are too many to report, those found by
    // counting are dropped before them.
    const errors = [...faults, ...counted.errors];
    if (errors.length > 0) return refuseDashboard('invalid_spec', errors.slice(0, MAX_REPORTED_ERRORS));
    // Half a dashboard never takes the place of a whole one.
    const turnId = cut ? undefined : body.turnId;
    // The datasets and the version that refers to them are written together, so that a failure
    // between them leaves neither behind.
    const saved = database.atomically(() => {
      for (const dataset of draft.datasets ? draft.brought : []) addDataset(database, personId, dataset);
      const version = { ...body, spec: draft.spec, sliceResults, turnId, parent: before?.n };
      return dashboards.save(personId, dashboard, version);
    });
    // Spreading false adds nothing, so notes and repaired are absent, not empty, when there is
    // nothing to tell.
    return {
      ...headOf(personId, saved),
      ...(notes.length > 0 && { notes: [...notes] }),
      ...(repaired.length > 0 && { repaired: [...repaired] }),
    };
  };

  return {
    [`GET ${DASHBOARDS}`]: routes.forPeople(
      { query: artifactListQuerySchema, answer: artifactListViewSchema },
      ({ person, query }) => ({ items: dashboards.list(person.id, query.limit) }),
    ),
    [`POST ${DASHBOARDS}`]: routes.forPeople(
      { body: artifactCreateSchema, answer: artifactViewSchema, status: 201 },
      ({ person, body }) => save(person.id, body, null),
    ),
    [`POST ${DASHBOARD}/versions`]: routes.forPeople(
      { body: artifactNewVersionSchema, answer: artifactViewSchema, status: 201 },
      ({ person, params, body }) => {
        const dashboard = dashboards.find(person.id, params.artifactId);
        return dashboard ? save(person.id, body, dashboard) : refuseDashboard('not_found');
      },
    ),
    [`GET ${DASHBOARD}`]: routes.forPeople({ answer: artifactViewSchema }, ({ person, params }) => {
      const dashboard = dashboards.find(person.id, params.artifactId);
      return dashboard ? headOf(person.id, dashboard) : refuseDashboard('not_found');
    }),
    [`GET ${DASHBOARD}/versions`]: routes.forPeople({ answer: artifactVersionListViewSchema }, ({ person, params }) => {
      const dashboard = dashboards.find(person.id, params.artifactId);
      return dashboard ? { items: dashboards.versions(dashboard) } : refuseDashboard('not_found');
    }),
    [`GET ${DASHBOARD}/versions/{n}`]: routes.forPeople({ answer: artifactVersionViewSchema }, ({ person, params }) => {
      const version = dashboards.versionAt(person.id, params);
      return version ? viewOf(person.id, version) : refuseDashboard('not_found');
    }),
  };
}

/** Of a file that is gone for good nobody knows the name any more. */
function partsView(database: BoxDatabase, name: string, parts: readonly DatasetPart[]): ArtifactDatasetParts {
  // A part whose file has no row any more is left out of items but still counted in total, so the
  // difference is the number of files without a name. A file in the trash keeps its row and comes
  // with deleted set.
  const items = parts.flatMap(({ fileId, sheet }) => {
    const file = database.first<{ name: string; deleted: number }>(
      'SELECT name, trashed_ms IS NOT NULL AS deleted FROM files WHERE id = ?',
      fileId,
    );
    // The query gives the comparison as 0 or 1, while the answer needs a boolean.
    return file ? { file: file.name, sheet, deleted: file.deleted === 1 } : [];
  });
  return { name, total: parts.length, items };
}
