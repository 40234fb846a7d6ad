/*
 * Checks who may change the data policy, which values are refused, and that changes add up and
 * reach the applications.
 */
import { expect, test } from 'vitest';
import { openTestBox } from '../open-test-box.ts';

const POLICY = '/v1/admin/data-policy';

test('what an administrator sets reaches the applications, and null gives a setting back to the box', async () => {
  const { signIn } = await openTestBox();
  const [admin, member] = await Promise.all([signIn('admin'), signIn('member')]);
  expect((await member(`GET ${POLICY}`)).status).toBe(403);
  for (const wrong of [{ trashDays: 5 }, { orphanDays: 3651 }, { anything: true }]) {
    expect((await admin(`PATCH ${POLICY}`, wrong)).status).toBe(400);
  }
  // Still null, so none of the refused patches above has been stored.
  expect((await admin(`GET ${POLICY}`)).body.updatedAtMs).toBeNull();

  await admin(`PATCH ${POLICY}`, { failureReporterEnabled: true, trashDays: 14 });
  // Leaves out failureReporterEnabled, which must keep its earlier value, while null replaces the
  // 14 and leaves the default of 30 to apply.
  const changed = (await admin(`PATCH ${POLICY}`, { trashDays: null, dynamicToolSearch: true })).body;
  expect(changed).toMatchObject({ failureReporterEnabled: true, trashDays: null, defaults: { trashDays: 30 } });
  expect((await member('GET /v1/client-config')).body).toMatchObject({
    failureReporterEnabled: true,
    dynamicToolSearch: true,
  });
});
