/*
 * Checks how the submit schema treats reports from other application versions: unknown parts are
 * dropped, while a value beyond its limit fails the whole report.
 */
import { expect, test } from 'vitest';
import { bugReportSubmitSchema } from './bug-reports.ts';

test('a report of a newer application is taken without what is unknown', () => {
  const report = { message: 'a'.repeat(4000), facts: { any: [1] }, clientTimeMs: 1 };
  // "praise" is caught and becomes undefined, which toEqual treats as absent; "mood" is stripped
  // as an unknown key.
  expect(bugReportSubmitSchema.parse({ ...report, kind: 'praise', mood: 'good' })).toEqual(report);
  expect(bugReportSubmitSchema.parse({ kind: 'wish' })).toEqual({ kind: 'wish' });
  expect(bugReportSubmitSchema.parse({})).toEqual({});
});

test.each([{ message: 'a'.repeat(4001) }, { deviceId: 'a'.repeat(201) }, { facts: [] }, { clientTimeMs: 0.5 }])(
  'a report beyond its limits is refused',
  (report) => {
    expect(bugReportSubmitSchema.safeParse(report).success).toBe(false);
  },
);
