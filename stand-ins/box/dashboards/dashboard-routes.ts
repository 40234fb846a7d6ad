import {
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
import type { Routes } from '../../local-server.ts';
import type { BoxParts } from '../box-parts.ts';
import { countDashboard } from './count-dashboard.ts';
import { inSteps } from './in-steps.ts';
import { readDraft } from './read-draft.ts';
import { refuseDashboard } from './refuse-dashboard.ts';
import { createStoredDashboards, type StoredVersion } from './stored-dashboards.ts';
import { addDataset, datasetsOf } from './stored-datasets.ts';

const DASHBOARDS = `/${WIRE_VERSION}/artifacts`;
const DASHBOARD = `${DASHBOARDS}/{artifactId}`;

/** A dashboard of the first version carries its numbers itself. */
const NOTHING_TO_COUNT = { ok: true, sliceResults: null, notes: [] } as const;

export function dashboardRoutes({ database, routes }: BoxParts): Routes {
  const dashboards = createStoredDashboards(database);

  const viewOf = (personId: string, version: StoredVersion): ArtifactVersionView => {
    const { kept, deleted } = datasetsOf(database, personId, version.spec);
    const withoutRows = deleted ? 'source_deleted' : 'unavailable';
    return {
      ...version,
      records: kept.some(({ origin }) => origin !== 'passport') ? 'available' : withoutRows,
      origins: Object.fromEntries(kept.map(({ id, origin }) => [id, origin])),
    };
  };
  const headOf = (personId: string, artifact: ArtifactSummary) => ({
    artifact,
    version: viewOf(personId, dashboards.version(artifact, artifact.headVersion)!),
  });

  /** Saves the draft as a new dashboard, or as the next version of the given one. */
  const save = async (personId: string, body: ArtifactNewVersion, dashboard: ArtifactSummary | null) => {
    const before = dashboard && dashboards.version(dashboard, body.parent ?? dashboard.headVersion);
    if (dashboard && !before) return refuseDashboard('parent_not_found');
    const read = readDraft(database, personId, body, before?.spec ?? null);
    if (!read.ok) return refuseDashboard('invalid_spec', read.errors);
    const { draft, repaired, cut } = read;
    const counted = draft.datasets ? await inSteps(countDashboard(draft)) : NOTHING_TO_COUNT;
    if (!counted.ok) return refuseDashboard('invalid_spec', counted.errors);
    const { sliceResults, notes } = counted;
    // Half a dashboard never takes the place of a whole one.
    const turnId = cut ? undefined : body.turnId;
    const saved = database.atomically(() => {
      for (const dataset of draft.datasets ? draft.brought : []) addDataset(database, personId, dataset);
      const version = { ...body, spec: draft.spec, sliceResults, turnId, parent: before?.n };
      return dashboards.save(personId, dashboard, version);
    });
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
