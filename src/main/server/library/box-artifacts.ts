/*
 * Talks to the server's artifact routes and turns its answers into small sets of outcomes. Ids and
 * version numbers are checked before a path is built from them, and a bad one ends as `not_found`
 * without a request. Reads are parsed by a schema and end as a value or a reason; writes also tell
 * whether a draft may have been stored. Requests for records share a map of those under way,
 * through which a newer page aborts the older one of its list. `announcingSaves` can be put around
 * the result to report writes.
 */
import type { z } from 'zod';
import {
  type ArtifactRecipeView,
  type ArtifactRecordsView,
  type ArtifactRefusalCode,
  type ArtifactSummary,
  type ArtifactVersionSummary,
  type ArtifactVersionView,
  type ArtifactView,
  artifactIdSchema,
  artifactListViewSchema,
  artifactRecipePath,
  artifactRecipeViewSchema,
  artifactRecordsPath,
  artifactRecordsViewSchema,
  artifactRecordsXlsxPath,
  artifactRefusalSchema,
  artifactVersionListViewSchema,
  artifactVersionNumber,
  artifactVersionPath,
  artifactVersionViewSchema,
  artifactViewSchema,
} from '../../../contract/artifacts.ts';
import type { JsonObject } from '../../../contract/json-object.ts';
import { WIRE_VERSION } from '../../../contract/versions.ts';
import type { DashboardTarget, RecordsArrangement, RecordsPageRequest } from '../../../shared/dashboard-requests.ts';
import { type Refusal, type Result, refusal, type Success } from '../../../shared/result.ts';
import { askBox, type BoxAccess, type BoxJsonAnswer, boxFetch } from '../box-fetch.ts';
import { type ReadResult, readAnswer, readBytes } from './read-answer.ts';

/**
 * Only `records` uses this limit. The other JSON requests here pass none and leave it to `askBox`.
 */
const RECORDS_TIMEOUT_MS = 60_000;
const WORKBOOK_TIMEOUT_MS = 120_000;

const ARTIFACTS_PATH = `/${WIRE_VERSION}/artifacts`;

export interface DashboardDraft {
  readonly spec: JsonObject;
  /** The chat that wrote it. */
  readonly threadId?: string | undefined;
  /** Drafts of one turn become one version. */
  readonly turnId?: string | undefined;
}

/**
 * After `unreachable` the draft is certain not to be stored, so sending it again can't make a
 * second version. After `unclear` that certainty is missing.
 */
export type DashboardWrite =
  | { readonly kind: 'saved'; readonly view: ArtifactView }
  | { readonly kind: 'refused'; readonly code: ArtifactRefusalCode; readonly errors: readonly string[] }
  /** `unclear`: the server may have stored the draft, but its answer is missing or can't be read. */
  | { readonly kind: 'signed_out' | 'unreachable' | 'server_failed' | 'unclear' };

/**
 * `message` is the server's own text, and the key is absent when it sent none.
 */
export type RecordsRefusal = Refusal<
  'not_found' | 'unreachable' | 'unavailable' | 'none_behind_point' | 'busy' | 'too_many' | 'forbidden' | 'refused'
> & { readonly message?: string };

/** The organisation's dashboards. */
export interface BoxArtifacts {
  create(draft: DashboardDraft): Promise<DashboardWrite>;
  addVersion(artifactId: string, draft: DashboardDraft): Promise<DashboardWrite>;
  head(artifactId: string): Promise<ReadResult<ArtifactView>>;
  version(artifactId: string, version: number): Promise<ReadResult<ArtifactVersionView>>;
  versions(artifactId: string): Promise<ReadResult<readonly ArtifactVersionSummary[]>>;
  /**
   * Without a limit the query is left out, and the server decides how many it gives.
   */
  list(limit?: number): Promise<ReadResult<readonly ArtifactSummary[]>>;
  recipe(
    target: DashboardTarget,
    block: string,
  ): Promise<Result<ArtifactRecipeView, 'not_found' | 'unreachable' | 'unavailable'>>;
  /** Withdraws an unanswered request of the same list, which is then answered as `unreachable`. */
  records(request: RecordsPageRequest): Promise<Success<ArtifactRecordsView> | RecordsRefusal>;
  recordsXlsx(request: RecordsArrangement): Promise<{ readonly ok: true; readonly bytes: Uint8Array } | RecordsRefusal>;
}

/**
 * Partial on purpose: a code without an entry, such as `rows_not_allowed`, becomes `refused` in
 * `recordsRefusal`.
 */
const RECORDS_REFUSALS: Readonly<Partial<Record<ArtifactRefusalCode, RecordsRefusal['reason']>>> = {
  not_found: 'not_found',
  records_unavailable: 'unavailable',
  no_records_behind_point: 'none_behind_point',
  busy: 'busy',
  too_many_records: 'too_many',
  forbidden_by_admin: 'forbidden',
};

/** Viewers find the slices' results within the dashboard. */
const shownVersionSchema = artifactVersionViewSchema.transform(
  ({ sliceResults, spec, ...version }): ArtifactVersionView => ({
    ...version,
    spec: sliceResults ? { ...spec, sliceResults } : spec,
  }),
);
/**
 * The version inside a head goes through the same transform, so `head` and `version` hand out one
 * shape.
 */
const shownHeadSchema = artifactViewSchema.extend({ version: shownVersionSchema });
const summariesSchema = artifactListViewSchema.transform(({ items }) => items);
const versionSummariesSchema = artifactVersionListViewSchema.transform(({ items }) => items);

export function boxArtifacts(access: BoxAccess): BoxArtifacts {
  // Belongs to this one client, so requests made through another `boxArtifacts` are never
  // withdrawn. An entry stays until its own answer is in or a newer request takes its key.
  const recordsUnderWay = new Map<string | symbol, AbortController>();

  // `path` is false when the caller's check failed, as in `isDashboardId(id) && path`. Then
  // nothing is sent.
  const read = async <Value>(path: string | false, schema: z.ZodType<Value>) =>
    path === false ? refusal('not_found') : readAnswer(await askBox(access, { path }), schema);

  // The fields are picked one by one, so anything else that the draft object carries stays here.
  const write = async (path: string, { spec, threadId, turnId }: DashboardDraft) =>
    readWrite(await askBox(access, { method: 'POST', path, json: { spec, threadId, turnId } }));

  return {
    async create(draft) {
      const written = await write(ARTIFACTS_PATH, draft);
      // Nothing is there yet that could be missing: the server doesn't know the route.
      return written.kind === 'refused' && written.code === 'not_found' ? { kind: 'unreachable' } : written;
    },

    async addVersion(artifactId, draft) {
      // The same shape as a 404 from the server gives, so callers have one case to handle.
      if (!isDashboardId(artifactId)) return { kind: 'refused', code: 'not_found', errors: [] };
      return write(`${ARTIFACTS_PATH}/${artifactId}/versions`, draft);
    },

    head: (artifactId) => read(isDashboardId(artifactId) && `${ARTIFACTS_PATH}/${artifactId}`, shownHeadSchema),

    version: (artifactId, version) =>
      read(isDashboardTarget({ artifactId, version }) && artifactVersionPath(artifactId, version), shownVersionSchema),

    versions: (artifactId) =>
      read(isDashboardId(artifactId) && `${ARTIFACTS_PATH}/${artifactId}/versions`, versionSummariesSchema),

    list: (limit) => read(limit === undefined ? ARTIFACTS_PATH : `${ARTIFACTS_PATH}?limit=${limit}`, summariesSchema),

    async recipe(target, block) {
      if (!isDashboardTarget(target)) return refusal('not_found');
      const answer = await askBox(access, { path: artifactRecipePath(target.artifactId, target.version, block) });
      // The code is looked at first because `readAnswer` would turn these two refusals into
      // `unreachable`.
      const code = refusalIn(answer)?.error;
      if (code === 'invalid_request' || code === 'records_unavailable') return refusal('unavailable');
      return readAnswer(answer, artifactRecipeViewSchema);
    },

    async records(request) {
      if (!isDashboardTarget(request)) return refusal('not_found');
      const { artifactId, version, list, block, points, where, order, offset, limit } = request;
      // A new symbol equals no other key, so a request without a list neither withdraws another
      // nor is withdrawn. The NUL character keeps the joined parts apart.
      const key = list === undefined ? Symbol('no list') : [artifactId, version, list].join('\0');
      const withdrawal = new AbortController();
      // Runs before the first `await`, so two calls in direct succession already see each other.
      // If offset 0 of a list is still unanswered when offset 50 is asked for, the first call ends
      // as `unreachable`.
      recordsUnderWay.get(key)?.abort();
      recordsUnderWay.set(key, withdrawal);
      const answer = await askBox(access, {
        method: 'POST',
        path: artifactRecordsPath(artifactId, version),
        json: { block, points, where, order, offset, limit },
        timeoutMs: RECORDS_TIMEOUT_MS,
        signal: withdrawal.signal,
      });
      // An aborted request comes back here after its successor has taken the key. Deleting without
      // this comparison would drop the successor's controller, and a third request could no longer
      // withdraw it.
      if (recordsUnderWay.get(key) === withdrawal) recordsUnderWay.delete(key);
      const page = readAnswer(answer, artifactRecordsViewSchema);
      // The coarse failure of `readAnswer` is dropped, and the same answer is read again for a
      // finer reason.
      return page.ok ? page : recordsRefusal(answer);
    },

    async recordsXlsx(request) {
      if (!isDashboardTarget(request)) return refusal('not_found');
      const { artifactId, version, block, points, where, order } = request;
      // Built from named fields, so a title or a page that comes with the request isn't sent.
      const question = {
        method: 'POST',
        path: artifactRecordsXlsxPath(artifactId, version),
        json: { block, points, where, order },
        timeoutMs: WORKBOOK_TIMEOUT_MS,
      };
      const answer = await boxFetch(access, question, readBytes);
      // Anything but bytes goes to `recordsRefusal`, which looks for a refusal in the same answer.
      const bytes = answer.outcome === 'response' && answer.body;
      return bytes instanceof Uint8Array ? { ok: true, bytes } : recordsRefusal(answer);
    },
  };
}

/** The same dashboards; `onSaved` hears of every version that they take, or may have taken. */
export function announcingSaves<Server extends Pick<BoxArtifacts, 'create' | 'addVersion'>>(
  server: Server,
  onSaved: () => void,
): Server {
  const announced = async (writing: Promise<DashboardWrite>) => {
    const written = await writing;
    // An `unclear` write counts too: a needless refresh costs less than a stored version that
    // nobody hears of.
    if (written.kind === 'saved' || written.kind === 'unclear') onSaved();
    return written;
  };
  // The spread copies own properties only. That suits the plain object of `boxArtifacts`; methods
  // on a class's prototype would be lost.
  return {
    ...server,
    create: (draft) => announced(server.create(draft)),
    addVersion: (artifactId, draft) => announced(server.addVersion(artifactId, draft)),
  };
}

/**
 * The order of the checks matters: 401 is taken out before refusals are read, so it means
 * `signed_out` whatever its body says.
 */
function readWrite(answer: BoxJsonAnswer): DashboardWrite {
  if (answer.outcome === 'no_session') return { kind: 'signed_out' };
  if (answer.outcome === 'unreachable') return { kind: answer.mayBeDone ? 'unclear' : 'unreachable' };
  if (answer.status === 401) return { kind: 'signed_out' };
  if (answer.status === 201) {
    const view = artifactViewSchema.safeParse(answer.body);
    // The status already says that the draft was stored, so an unreadable body can't count as a
    // failure.
    return view.success ? { kind: 'saved', view: view.data } : { kind: 'unclear' };
  }
  const refused = refusalIn(answer);
  // A 503 with the code `busy` ends here despite its readable body. So does a 200, in which
  // `refusalIn` looks for nothing.
  if (!refused || answer.status >= 500) return { kind: 'server_failed' };
  return { kind: 'refused', code: refused.error, errors: refused.errors?.map(({ message }) => message) ?? [] };
}

function recordsRefusal(answer: BoxJsonAnswer): RecordsRefusal {
  const refused = refusalIn(answer);
  // Without a response `refused` is already undefined; the check of `outcome` lets the compiler
  // see that `status` exists.
  if (!refused || answer.outcome !== 'response' || answer.status === 401 || answer.status >= 500) {
    return refusal('unreachable');
  }
  const message = refused.errors?.[0]?.message;
  // Spreading `false` adds nothing, so `message` is left out instead of being undefined.
  // `too_many_records` with two messages gives `too_many` and the first of them.
  return { ...refusal(RECORDS_REFUSALS[refused.error] ?? 'refused'), ...(message !== undefined && { message }) };
}

/**
 * Undefined for a success, for no response and for a body that isn't a refusal: a failed
 * `safeParse` has no `data`.
 */
function refusalIn(answer: BoxJsonAnswer) {
  return answer.outcome === 'response' && !answer.ok ? artifactRefusalSchema.safeParse(answer.body).data : undefined;
}

/** Whether the server could have given a dashboard this id. Paths are built from no other. */
function isDashboardId(artifactId: string): boolean {
  return artifactIdSchema.safeParse(artifactId).success;
}

/**
 * Also guards the paths of dataset snapshots. Versions such as 0, 1.5 and NaN don't pass.
 */
export function isDashboardTarget({ artifactId, version }: DashboardTarget): boolean {
  return isDashboardId(artifactId) && artifactVersionNumber.safeParse(version).success;
}
