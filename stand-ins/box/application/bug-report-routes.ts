/*
 * Takes bug reports from signed-in people in two steps: a POST stores the report and answers with
 * its identifier and code, then a PUT adds a gzip bundle under that identifier. The report is kept
 * as JSON in one column, which the second step rewrites; the bundle itself goes to the blob store,
 * and the record notes its size and hash.
 */
import { randomInt } from 'node:crypto';
import {
  type BugReportRecord,
  bugReportBundleStoredSchema,
  bugReportReceiptSchema,
  bugReportRecordSchema,
  bugReportSubmitSchema,
  DEFAULT_BUG_REPORT_KIND,
} from '../../../src/contract/bug-reports.ts';
import { WIRE_VERSION } from '../../../src/contract/versions.ts';
import type { Routes } from '../../local-server.ts';
import type { BoxParts } from '../box-parts.ts';
import { bytesBody, refuse } from '../checked-routes.ts';
import type { BoxDatabase } from '../storage/box-database.ts';
import { newIdentifier } from '../storage/new-identifier.ts';

/**
 * The two bytes that a gzip stream begins with.
 */
const GZIP_START = Buffer.from([0x1f, 0x8b]);

/** What people have reported, oldest first. */
export function storedReports(database: BoxDatabase): BugReportRecord[] {
  // One record that doesn't fit the schema makes the whole call throw, so a changed schema still
  // has to accept what is already stored.
  return database
    .all<{ record: string }>('SELECT record FROM bug_reports ORDER BY rowid')
    .map(({ record }) => bugReportRecordSchema.parse(JSON.parse(record)));
}

export function bugReportRoutes({ blobs, database, routes }: BoxParts): Routes {
  return {
    [`POST /${WIRE_VERSION}/bug-reports`]: routes.forPeople(
      { body: bugReportSubmitSchema, answer: bugReportReceiptSchema, status: 201 },
      ({ person, body }) => {
        const { message = null, kind = DEFAULT_BUG_REPORT_KIND, deviceId = null, facts = {} } = body;
        // The code is five base-36 digits after 'R-': 46,655 is 'ZZZ' and becomes 'R-00ZZZ'. It is
        // drawn at random and could repeat, so reports are looked up by id.
        const report: BugReportRecord = {
          id: newIdentifier(),
          code: `R-${randomInt(36 ** 5)
            .toString(36)
            .toUpperCase()
            .padStart(5, '0')}`,
          createdAtMs: Date.now(),
          userId: person.id,
          deviceId,
          message,
          kind,
          facts,
          bundleStatus: 'pending',
          bundleBytes: null,
          bundleSha256: null,
          sentryEventId: null,
        };
        database.run('INSERT INTO bug_reports VALUES (?, ?, ?)', report.id, person.id, JSON.stringify(report));
        return { id: report.id, code: report.code };
      },
    ),

    [`PUT /${WIRE_VERSION}/bug-reports/{id}/bundle`]: routes.forPeople(
      { body: bytesBody, answer: bugReportBundleStoredSchema },
      ({ person, params, body, request }) => {
        // Somebody else's report is answered like one that doesn't exist, so the reply doesn't
        // give away that it does.
        const report = storedReports(database).find(({ id, userId }) => id === params.id && userId === person.id);
        if (!report) return refuse(404, 'not_found');
        const { 'content-type': type, 'x-sentry-event-id': event } = request.headers;
        if (type !== 'application/gzip') return refuse(415, 'unsupported_type');
        // Looks at the first two bytes and doesn't unpack the rest. A body shorter than that isn't
        // equal and is refused, too.
        if (!body.subarray(0, 2).equals(GZIP_START)) return refuse(400, 'invalid_bundle');
        // Stored before the record is changed, which needs the hash; if this throws, the report
        // stays 'pending'.
        const bundleSha256 = blobs.put(body);
        const stored = { bundleStatus: 'stored' as const, bundleBytes: body.length, bundleSha256 };
        // The new fields come after the report's own and replace them, so a second upload takes
        // the place of the first in the record.
        const complete = { ...report, ...stored, sentryEventId: event?.toString() ?? null };
        database.run('UPDATE bug_reports SET record = ? WHERE id = ?', JSON.stringify(complete), report.id);
        return stored;
      },
    ),
  };
}
