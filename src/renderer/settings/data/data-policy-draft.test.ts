/*
 * Checks what checkDraft makes of typed texts laid over a saved policy: the update to be sent,
 * whether it needs a question first, and the message for texts that can't be sent.
 */
import { expect, test } from 'vitest';
import type { DataPolicyView } from '../../../contract/data-policy.ts';
import { checkDraft, draftOf, type PolicyDraft } from './data-policy-draft.ts';

/**
 * orphanDays lies above its default and trashDays follows its own, so both ways of shortening can
 * be tried.
 */
const VIEW: DataPolicyView = {
  htmlRowsForbidden: false,
  recordsExportForbidden: false,
  failureReporterEnabled: false,
  dynamicToolSearch: true,
  orphanDays: 60,
  trashDays: null,
  maxLiveKernels: null,
  cpuSecondsPerDay: 90,
  storageBytes: null,
  defaults: { orphanDays: 30, trashDays: 30, maxLiveKernels: 2, cpuSecondsPerDay: 3600, storageBytes: null },
  updatedAtMs: null,
};

// A trash term of 14 is measured against the default 30 and is shorter, 40 is longer. Emptying
// orphanDays goes from 60 to the default 30, which shortens it too.
test.each<[typed: Partial<PolicyDraft>, update: object, shortened: boolean]>([
  [{}, {}, false],
  // Shown rounded: 90 seconds.
  [{ cpuMinutesPerDay: ' 2 ' }, {}, false],
  [
    { cpuMinutesPerDay: '3', storageMb: '10', maxLiveKernels: '0' },
    { cpuSecondsPerDay: 180, storageBytes: 10_485_760, maxLiveKernels: 0 },
    false,
  ],
  [{ trashDays: '14' }, { trashDays: 14 }, true],
  [{ trashDays: '40' }, { trashDays: 40 }, false],
  [{ orphanDays: '' }, { orphanDays: null }, true],
])('%j sends %j, asked first: %j', (typed, update, shortened) => {
  expect(checkDraft(VIEW, { ...draftOf(VIEW), ...typed })).toEqual({ ok: true, update, shortened });
});

// A term below its minimum names the field; a space, a sign or a fraction gets the general
// message.
test.each<[Partial<PolicyDraft>, RegExp]>([
  [{ trashDays: '6' }, /^Корзина хранит файл, дней: не меньше 7\.$/],
  [{ orphanDays: '0' }, /: не меньше 1\.$/],
  ...['1 000', '-1', '1.5'].map((storageMb): [Partial<PolicyDraft>, RegExp] => [{ storageMb }, /^Нужны целые/]),
])('%j can’t be sent', (typed, message) => {
  expect(checkDraft(VIEW, { ...draftOf(VIEW), ...typed })).toEqual({
    ok: false,
    message: expect.stringMatching(message),
  });
});
