/*
 * Fetches the rows behind one version of a dashboard: first the list of its datasets, then their
 * files one after another, all within a single budget of bytes. Rows that are withheld or too
 * large give an empty list with a flag, while a server that can't be asked or doesn't answer as
 * expected makes the call throw `SnapshotsUnavailable`.
 */
import {
  type ArtifactDatasetSnapshot,
  type ArtifactRecordColumn,
  artifactDatasetSnapshotsViewSchema,
  artifactVersionPath,
} from '../../../contract/artifacts.ts';
import { pathSegment, REQUEST_TIMEOUT_MS } from '../../../contract/box-requests.ts';
import { datasetColumnsOf } from '../../../dashboard-spec/vocabulary.ts';
import { type AnswerReader, type BoxAccess, boxFetch, readJson } from '../box-fetch.ts';
import { bytesWithin } from '../bytes-within.ts';
import { isDashboardTarget } from './box-artifacts.ts';

const DOWNLOAD_TIMEOUT_MS = 120_000;

export interface DatasetSnapshot extends Pick<ArtifactDatasetSnapshot, 'id' | 'version' | 'title'> {
  readonly columns: readonly ArtifactRecordColumn[];
  /** The file of its rows, as the server keeps it. */
  readonly bytes: Uint8Array;
}

export interface DatasetSnapshots {
  /** Whether the rows may leave the server. */
  readonly rowsAllowed: boolean;
  /**
   * Set only together with `rowsAllowed: false`, and only if the answer says who denied them.
   */
  readonly deniedByAdmin?: true;
  readonly tooLarge?: true;
  /** All of them or none. */
  readonly datasets: readonly DatasetSnapshot[];
}

/**
 * Permission is checked before size, so `rowsAllowed` is true whenever this is returned.
 */
const OVER_BUDGET: DatasetSnapshots = { rowsAllowed: true, tooLarge: true, datasets: [] };

export class SnapshotsUnavailable extends Error {
  override readonly name = 'SnapshotsUnavailable';
}

/** Gives the rows behind a dashboard's version, if they fit. Fails when the server doesn't give them. */
export function boxDatasetSnapshots(access: BoxAccess) {
  // Turns every outcome without a usable body into an exception, so the code below deals with
  // bodies only.
  const get = async <Body>(path: string, timeoutMs: number, read: AnswerReader<Body>): Promise<Body> => {
    const answer = await boxFetch(access, { path, timeoutMs }, read);
    if (answer.outcome === 'no_session') throw new SnapshotsUnavailable('No session to read dataset snapshots');
    if (answer.outcome === 'unreachable') throw new SnapshotsUnavailable(answer.reason);
    if (!answer.ok) throw new SnapshotsUnavailable(`Dataset snapshots answered ${answer.status}`);
    return answer.body;
  };

  return async (artifactId: string, version: number, budgetBytes: number): Promise<DatasetSnapshots> => {
    if (!isDashboardTarget({ artifactId, version })) throw new SnapshotsUnavailable('No such version of a dashboard');
    const path = `${artifactVersionPath(artifactId, version)}/datasets`;
    const listed = artifactDatasetSnapshotsViewSchema.safeParse(await get(path, REQUEST_TIMEOUT_MS, readJson));
    if (!listed.success) throw new SnapshotsUnavailable('Dataset snapshots answer has an unexpected shape');
    const { rowsAllowed, deniedBy, datasets } = listed.data;
    if (!rowsAllowed) return { rowsAllowed, datasets: [], ...(deniedBy && { deniedByAdmin: true }) };

    // Saves the downloads when the listed sizes alone are too much. A sum equal to the budget
    // passes.
    if (datasets.reduce((sum, { sizeBytes }) => sum + sizeBytes, 0) > budgetBytes) return OVER_BUDGET;
    const fetched: DatasetSnapshot[] = [];
    // The files are fetched in turn because each may only use what the earlier ones left: of 10
    // bytes, a file of 4 leaves 6, and one of 7 then ends the whole fetch.
    let left = budgetBytes;
    for (const { id, version: datasetVersion, title, columns } of datasets) {
      const bytes = await get(`${path}/${pathSegment(id)}`, DOWNLOAD_TIMEOUT_MS, (answer) => bytesWithin(left, answer));
      // An empty file passes, since a `Uint8Array` of length 0 is still truthy. Files already
      // fetched are dropped.
      if (!bytes) return OVER_BUDGET;
      left -= bytes.length;
      fetched.push({ id, version: datasetVersion, title, columns: datasetColumnsOf(columns), bytes });
    }
    return { rowsAllowed, datasets: fetched };
  };
}
