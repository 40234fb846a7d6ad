import { z } from 'zod';
import { ARTIFACT_LIST_LIMIT_MAX, recordCellSchema } from '../../contract/artifacts.ts';
import { dictionary } from '../../contract/dictionary.ts';
import { refusal } from '../../shared/result.ts';
import { anyText } from './loose-texts.ts';
import type { RequestRows } from './request-row.ts';

const VERSION_MAX = 1_000_000;
const RECORDS_PAGE_MAX = 200;
const RECORDS_MAX_POINTS = 100;
const RECORDS_MAX_FILTERS = 50;
const RECORDS_MAX_CATEGORY_VALUES = 1000;

const dashboardTargetSchema = z.object({ artifactId: z.string(), version: z.int().min(1).max(VERSION_MAX) });

const columnId = z.string().min(1).max(256);
const bound = z.number().nullable();
const dateBound = z
  .string()
  .regex(/^\d{4}-\d{2}-\d{2}$/)
  .nullable();

const recordFilterSchema = z.discriminatedUnion('kind', [
  z.object({ kind: z.literal('text'), column: columnId, query: z.string().max(1000) }),
  z.object({
    kind: z.literal('category'),
    column: columnId,
    values: z.array(z.string().max(1000)).max(RECORDS_MAX_CATEGORY_VALUES),
  }),
  z.object({ kind: z.literal('number'), column: columnId, min: bound, max: bound }),
  z.object({ kind: z.literal('date'), column: columnId, from: dateBound, to: dateBound }),
]);

/** A page of the records behind a block, or behind single points of it. */
const recordsQuerySchema = z.object({
  block: z.string().min(1).max(256),
  points: z
    .array(dictionary(recordCellSchema, z.string().max(256)))
    .max(RECORDS_MAX_POINTS)
    .default([]),
  where: z.array(recordFilterSchema).max(RECORDS_MAX_FILTERS).default([]),
  order: z
    .object({ column: columnId, direction: z.enum(['asc', 'desc']) })
    .nullable()
    .default(null),
  offset: z.int().min(0).max(10_000_000).default(0),
  limit: z.int().min(1).max(RECORDS_PAGE_MAX).default(50),
});

const recordsPageRequestSchema = dashboardTargetSchema.extend(recordsQuerySchema.shape);

const recipeRequestSchema = dashboardTargetSchema.extend({ block: z.string().min(1).max(200) });

/** Without a limit the server lists as many as it likes. */
const artifactListLimitSchema = z.int().min(1).max(ARTIFACT_LIST_LIMIT_MAX).nullable().catch(null);

const NO_DASHBOARD = refusal('not_found');
const SAVING_FAILED = { state: 'failed' } as const;
const withoutAccount = refusal('unreachable');

/** The dashboards that the server keeps, and what the person saves of them. */
export const dashboardRows = {
  chatArtifactHead: {
    takes: anyText,
    otherwise: NO_DASHBOARD,
    withoutAccount,
    run: ({ artifacts }, artifactId) => artifacts.head(artifactId),
  },
  chatArtifactVersion: {
    takes: dashboardTargetSchema,
    otherwise: NO_DASHBOARD,
    withoutAccount,
    run: ({ artifacts }, { artifactId, version }) => artifacts.version(artifactId, version),
  },
  chatArtifactVersions: {
    takes: anyText,
    otherwise: NO_DASHBOARD,
    withoutAccount,
    run: ({ artifacts }, artifactId) => artifacts.versions(artifactId),
  },
  chatArtifacts: {
    takes: artifactListLimitSchema,
    otherwise: NO_DASHBOARD,
    withoutAccount,
    run: ({ artifacts }, limit) => artifacts.list(limit ?? undefined),
  },
  chatArtifactRecords: {
    takes: recordsPageRequestSchema,
    otherwise: refusal('refused'),
    withoutAccount,
    run: ({ artifacts }, request) => artifacts.records(request),
  },
  chatArtifactRecipe: {
    takes: recipeRequestSchema,
    otherwise: NO_DASHBOARD,
    withoutAccount,
    run: ({ artifacts }, { block, ...target }) => artifacts.recipe(target, block),
  },

  chatSaveArtifactRecords: {
    withoutAccount: SAVING_FAILED,
    run: ({ artifacts }, request, { exports }) => exports?.saveRecordsXlsx(request, artifacts) ?? SAVING_FAILED,
  },
  chatSavePicturePdf: {
    onFault: SAVING_FAILED,
    answer: ({ exports }, request) => exports?.savePicturePdf(request) ?? SAVING_FAILED,
  },
  chatSaveDashboardHtml: {
    onFault: SAVING_FAILED,
    answer: ({ exports }, request) => exports?.saveDashboardHtml(request) ?? SAVING_FAILED,
  },
} satisfies Partial<RequestRows>;
