import { z } from 'zod';
import { isJsonObject } from '../../contract/json-object.ts';
import { dashboardTargetSchema } from '../../dashboard-spec/records/record-requests.ts';
import { readShownSpec } from '../../dashboard-spec/shown/read-shown-spec.ts';
import { sliceResultsSchema } from '../../dashboard-spec/slices/slice-results.ts';
import { isArtifactSpecV2 } from '../../dashboard-spec/version-2/spec-v2.ts';
import { MAX_ARTIFACT_BODY_BYTES } from '../../dashboard-spec/vocabulary.ts';
import { breathe } from '../server/sync/breathe.ts';

/** A dashboard that the window shows and the person wants as a file. */
export interface RequestedPicture {
  /** As it was received. */
  readonly spec: unknown;
  readonly title: string;
  readonly version: number;
}

const pictureSchema = z.object({ spec: z.unknown(), version: dashboardTargetSchema.shape.version });

/** Null for what can't be drawn. */
export async function requestedPicture(payload: unknown): Promise<RequestedPicture | null> {
  const read = pictureSchema.safeParse(payload);
  if (!read.success) return null;
  const { spec, version } = read.data;
  const title = await shownTitle(spec);
  return title === null ? null : { spec, title, version };
}

async function shownTitle(spec: unknown): Promise<string | null> {
  if (!isArtifactSpecV2(spec)) return titleWithin(spec, spec);
  const { sliceResults, ...written } = spec;
  if (!isJsonObject(sliceResults) || !isJsonObject(sliceResults.slices)) return null;
  // The server's results may be ten times as long as the dashboard itself: read at once, they would hold the window up.
  for (const [name, result] of Object.entries(sliceResults.slices)) {
    if (!sliceResultsSchema.safeParse({ slices: { [name]: result } }).success) return null;
    await breathe();
  }
  return titleWithin(written, { ...written, sliceResults: { ...sliceResults, slices: {} } });
}

/** The limit is for what the model has written. */
function titleWithin(written: unknown, shown: unknown): string | null {
  if (Buffer.byteLength(JSON.stringify(written ?? null)) > MAX_ARTIFACT_BODY_BYTES) return null;
  const read = readShownSpec(shown);
  return read.ok ? read.spec.title : null;
}
