/*
 * Describes the dashboard channels as rows of data: what a channel takes, its fallback answers,
 * and the function that does the work. Rows with run receive the account's services first, then
 * the request, then the app. Rows with answer receive the app instead of an account, which suits
 * saving a picture or a page that the request already describes.
 */
import { z } from 'zod';
import { ARTIFACT_LIST_LIMIT_MAX } from '../../contract/artifacts.ts';
import {
  dashboardTargetSchema,
  recipeRequestSchema,
  recordsPageRequestSchema,
} from '../../dashboard-spec/records/record-requests.ts';
import { refusal } from '../../shared/result.ts';
import { anyText } from './loose-texts.ts';
import type { RequestRows } from './request-row.ts';

/** Without a limit the server lists as many as it likes. */
const artifactListLimitSchema = z.int().min(1).max(ARTIFACT_LIST_LIMIT_MAX).nullable().catch(null);

const NO_DASHBOARD = refusal('not_found');
/**
 * The const keeps the state as the literal 'failed', which a plain object would widen to string.
 */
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
    // The schema catches a bad limit instead of failing: 0 is below the minimum, becomes null, and
    // reaches the service as undefined, so the page still gets a list.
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
    // The block is split off, and the remaining members form the target.
    run: ({ artifacts }, { block, ...target }) => artifacts.recipe(target, block),
  },

  chatSaveArtifactRecords: {
    withoutAccount: SAVING_FAILED,
    // Needs both sides: the account's artifacts for the records and the app's exports for the
    // file.
    run: ({ artifacts }, request, { exports }) => exports.saveRecordsXlsx(request, artifacts),
  },
  chatSavePicturePdf: {
    onFault: SAVING_FAILED,
    answer: ({ exports }, request) => exports.picturePdfs.save(request),
  },
  chatStopPicturePdf: {
    takes: anyText,
    otherwise: undefined,
    // The id names the saving to stop; a request that doesn't parse is answered with undefined.
    answer: ({ exports }, savingId) => exports.picturePdfs.stop(savingId),
  },
  chatSaveDashboardHtml: {
    onFault: SAVING_FAILED,
    answer: ({ exports }, request) => exports.saveDashboardHtml(request),
  },
} satisfies Partial<RequestRows>;
