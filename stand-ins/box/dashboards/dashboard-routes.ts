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
import { draftSpec } from './read-spec.ts';
import { refuseDashboard } from './refuse-dashboard.ts';
import { createStoredDashboards, type StoredVersion } from './stored-dashboards.ts';
import { datasetsOf } from './stored-datasets.ts';

const DASHBOARDS = `/${WIRE_VERSION}/artifacts`;
const DASHBOARD = `${DASHBOARDS}/{artifactId}`;

export function dashboardRoutes({ database, routes }: BoxParts): Routes {
  const dashboards = createStoredDashboards(database);

  const viewOf = (personId: string, version: StoredVersion): ArtifactVersionView => {
    const { kept, deleted } = datasetsOf(database, personId, version.spec);
    const withoutRows = deleted ? 'source_deleted' : 'unavailable';
    return {
      ...version,
      records: kept.length > 0 ? 'available' : withoutRows,
      origins: Object.fromEntries(kept.map(({ id, origin }) => [id, origin])),
    };
  };
  const headOf = (personId: string, artifact: ArtifactSummary) => ({
    artifact,
    version: viewOf(personId, dashboards.version(artifact, artifact.headVersion)!),
  });

  /** Saves the draft as a new dashboard, or as the next version of the given one. */
  const save = (personId: string, draft: ArtifactNewVersion, dashboard: ArtifactSummary | null) => {
    const before = dashboard && dashboards.version(dashboard, draft.parent ?? dashboard.headVersion);
    if (dashboard && !before) return refuseDashboard('parent_not_found');
    const drafted = draftSpec(draft, before?.spec ?? {});
    if (!drafted.ok) return refuseDashboard('invalid_spec', drafted.errors);
    const { spec, repaired } = drafted;
    const counted = countDashboard(database, personId, spec);
    if (!counted.ok) return refuseDashboard('invalid_spec', counted.errors);
    const saved = dashboards.save(personId, dashboard, { ...draft, spec, sliceResults: counted.sliceResults });
    return { ...headOf(personId, saved), ...(repaired.length > 0 && { repaired: [...repaired] }) };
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
