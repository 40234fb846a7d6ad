/*
 * Checks the wording of several parts of the interface: the file library, bug reports and the
 * information about the application. Much of it guards what must not be said, such as calling a
 * file unused when its usage isn't known. The helpers are called directly with plain values,
 * without a rendered screen.
 */
import { expect, test } from 'vitest';
import type { FileUsage } from '../../contract/files.ts';
import { refusal, success } from '../../shared/result.ts';
import { buildAboutInfo } from './about-wording.ts';
import { carriesFiles, encodeImages, isEmptyReport, trimToLimit } from './bug-report-wording.ts';
import { deleteQuestion, expiryLabel, replaceLabel, sizeLabel } from './library-wording.ts';

// The unit changes at exactly 1024, and a fraction is written with a comma: 1536 / 1024 is 1,5.
test.each([
  [1023, '1023 Б'],
  [1024, '1 КБ'],
  [1536, '1,5 КБ'],
  [1024 ** 2, '1 МБ'],
])('%i bytes are %s', (bytes, label) => {
  expect(sizeLabel(bytes)).toBe(label);
});

test('a file says when it goes, if it does', () => {
  // Months count from 0, so 10 is November, and the date is local, as the label is expected to
  // show it.
  const expiresAtMs = new Date(2026, 10, 5).getTime();
  // Without an expiry there is no label, even for a file in the trash.
  expect(expiryLabel({ expiresAtMs: null, trashedAtMs: 1 })).toBeNull();
  expect(expiryLabel({ expiresAtMs, trashedAtMs: null })).toBe('удалится 05.11');
  expect(expiryLabel({ expiresAtMs, trashedAtMs: 1 })).toBe('удалится навсегда 05.11');
});

test('a replacement tells its end, but not that the person thought better of it', () => {
  expect(replaceLabel(refusal('cancelled'))).toBeNull();
  expect(replaceLabel(refusal('too_large'))).toContain('слишком большая');
  expect(replaceLabel(success({ unchanged: true }))).toContain('та же версия');
  expect(replaceLabel(success({ unchanged: false }))).toContain('загружена');
});

test('before a file is deleted, each place that uses it is named; unknown ones are never said to be none', () => {
  // Null stands for usage that couldn't be learned, unlike three empty lists, which do say that
  // the file is used nowhere.
  const ask = (usage: FileUsage | null) => deleteQuestion({ name: 'Продажи.xlsx' }, usage);
  const usage = {
    threads: [{ threadId: '1', title: null }],
    dashboards: [{ artifactId: '2', title: 'Выручка' }],
    datasets: [{ datasetId: '3', name: 'Итоги', survives: true }],
  };
  expect(ask(usage)).toContain(
    'Где используется: Чат «Без названия», Дашборд «Выручка», Набор «Итоги» (останется: собран и из других файлов).',
  );
  expect(ask({ threads: [], dashboards: [], datasets: [] })).toContain('Файл нигде не используется.');
  expect(ask(null)).toContain('не удалось');
  expect(ask(null)).not.toMatch(/нигде|всё посчитанное/);
});

test('a report is worth sending with a text, a picture or what a failing screen has told', async () => {
  // Whitespace alone counts as nothing, in the text and in the error context alike.
  expect(isEmptyReport({ text: ' \n', errorContext: ' ', images: 0 })).toBe(true);
  expect(isEmptyReport({ text: '', errorContext: 'boom', images: 0 })).toBe(false);
  expect(isEmptyReport({ text: '', images: 1 })).toBe(false);
  expect(trimToLimit('я'.repeat(4001))).toHaveLength(4000);
  const picture = new Blob([Uint8Array.of(7)], { type: 'image/png' });
  expect(await encodeImages([picture])).toEqual([{ mime: 'image/png', bytes: Uint8Array.of(7) }]);
  // Only the list of types is filled in, so the check has to decide by that alone.
  const drag = (type: string) => carriesFiles({ dataTransfer: { types: [type] } as unknown as DataTransfer });
  expect([drag('Files'), drag('text/plain')]).toEqual([true, false]);
});

test('a version that isn’t known is said to be unknown', () => {
  // A version of a single space is as good as none and is replaced by a word; the other fields
  // come back as they were given.
  const info = { appVersion: ' ', engineVersion: '', serverOrigin: 'https://a' };
  expect(buildAboutInfo(info)).toEqual({ ...info, appVersion: 'неизвестно' });
});
