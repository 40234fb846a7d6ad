/*
 * Takes bug reports in two steps. A POST stores the report as pending and answers with its id and
 * code; a PUT to that id then brings the logs, which go into a file of their own while the report
 * is marked as stored. Both need a signed-in person.
 */
import { createHash, randomBytes, randomInt } from 'node:crypto';
import {
  type BugReportBundleStored,
  type BugReportReceipt,
  type BugReportRecord,
  bugReportSubmitSchema,
  DEFAULT_BUG_REPORT_KIND,
} from '../../src/contract/bug-reports.ts';
import { WIRE_VERSION } from '../../src/contract/versions.ts';
import type { Reply, Routes } from '../local-server.ts';
import type { BoxFolder } from './box-data.ts';
import type { Sessions } from './sessions.ts';

/**
 * The two bytes that a gzip file begins with.
 */
const GZIP_START = Buffer.from([0x1f, 0x8b]);

/** The name of the file that keeps the logs of a report. */
export const bundleFile = (reportId: string) => `bug-report-${reportId}.tar.gz`;

export function bugReportRoutes(folder: BoxFolder, sessions: Sessions): Routes {
  return {
    [`POST /${WIRE_VERSION}/bug-reports`]: sessions.signedIn(async (user, { body }) => {
      const submit = bugReportSubmitSchema.safeParse(body);
      if (!submit.success) return refused('invalid_request');
      const { message = null, kind = DEFAULT_BUG_REPORT_KIND, deviceId = null, facts = {} } = submit.data;
      // The code is a random number below 36 to the fifth, written in base 36 and filled up to
      // five characters: 35 gives R-0000Z and 36 gives R-00010.
      const report: BugReportRecord = {
        id: randomBytes(9).toString('base64url'),
        code: `R-${randomInt(36 ** 5)
          .toString(36)
          .toUpperCase()
          .padStart(5, '0')}`,
        createdAtMs: Date.now(),
        userId: user.id,
        deviceId,
        message,
        kind,
        facts,
        bundleStatus: 'pending',
        bundleBytes: null,
        bundleSha256: null,
        sentryEventId: null,
      };
      await folder.change((data) => ({ ...data, bugReports: [...data.bugReports, report] }));
      return { status: 201, body: { id: report.id, code: report.code } satisfies BugReportReceipt };
    }),

    [`PUT /${WIRE_VERSION}/bug-reports/{id}/bundle`]: sessions.signedIn(async (user, { request, params, body }) => {
      // Somebody else's report gets the same answer as one that doesn't exist.
      const report = folder.data().bugReports.find(({ id, userId }) => id === params.id && userId === user.id);
      if (!report) return { status: 404, body: { error: 'not_found' } };
      const { 'content-type': type, 'x-sentry-event-id': event } = request.headers;
      if (type !== 'application/gzip') return { status: 415, body: { error: 'unsupported_type' } };
      // The type is only the sender's word, so the first bytes are checked too; a body shorter
      // than two bytes is refused as well.
      if (!Buffer.isBuffer(body) || !body.subarray(0, 2).equals(GZIP_START)) return refused('invalid_bundle');
      const stored: BugReportBundleStored = {
        bundleStatus: 'stored',
        bundleBytes: body.length,
        bundleSha256: createHash('sha256').update(body).digest('hex'),
      };
      // The file comes before the record: if keeping it fails, the report stays pending.
      await folder.keep(bundleFile(report.id), body);
      const complete = { ...report, ...stored, sentryEventId: event?.toString() ?? null };
      // Works on the data of this moment, so reports that arrived while the file was being written
      // aren't lost.
      await folder.change((data) => ({
        ...data,
        bugReports: data.bugReports.map((other) => (other.id === report.id ? complete : other)),
      }));
      return { status: 200, body: stored };
    }),
  };
}

const refused = (error: string): Reply => ({ status: 400, body: { error } });
