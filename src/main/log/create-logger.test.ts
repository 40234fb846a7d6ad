/*
 * Checks how log lines are built, what a report from the page turns into, and which console errors
 * get through. The logger tests write through a real logger whose sink keeps the lines in memory,
 * then compare the parsed JSON. The console test emits errors on a bare emitter instead.
 */
import { EventEmitter } from 'node:events';
import { expect, test } from 'vitest';
import { createLogger, guardConsoleStreams, withFields } from './create-logger.ts';
import { recordFromRenderer } from './renderer-record.ts';

function recordingLogger() {
  const lines: string[] = [];
  const records = () => lines.map((line) => JSON.parse(line));
  return { lines, records, logger: createLogger('main', (line) => lines.push(line)) };
}

test('a record is one line: its own keys win over fields, and every value can be written', () => {
  const { lines, records, logger } = recordingLogger();
  // The same object sits under two keys. safeValue marks an object when it first meets it and
  // never unmarks it, so the second place becomes "[circular]" though there is no cycle.
  const shared = { deep: { big: 12n } };
  withFields(logger, { account: 'me' }).warn('Two\nlines', {
    level: 'debug',
    account: 'other',
    first: shared,
    second: shared,
    at: new Date(0),
    run: function named() {},
    map: new Map(),
    error: new TypeError('no'),
  });

  expect(lines[0]).not.toContain('\n');
  // A key keeps the place where it was first spread, so the call's level and account stay in front
  // while later spreads replace their values.
  expect(Object.keys(records()[0]).slice(0, 2)).toEqual(['level', 'account']);
  expect(records()[0]).toEqual({
    level: 'warn',
    account: 'me',
    first: { deep: { big: '12' } },
    second: '[circular]',
    at: '1970-01-01T00:00:00.000Z',
    run: '[function named]',
    map: '[object Map]',
    error: { name: 'TypeError', message: 'no', stack: expect.stringContaining('TypeError: no') },
    time: expect.stringMatching(/^\d{4}-\d\d-\d\dT[\d:.]{12}Z$/),
    module: 'main',
    message: 'Two\nlines',
  });
});

test('fields that can not be read cost their record nothing but themselves', () => {
  const { records, logger } = recordingLogger();
  const fields = {
    get broken(): string {
      throw new Error('gone');
    },
  };
  // The getter throws inside the try of logLine, which then builds the line from the record alone.
  logger.info('Still said', fields);
  expect(records()).toEqual([expect.objectContaining({ message: 'Still said', fields_dropped: true })]);
});

test('no record is longer than a few kilobytes, and it keeps what there is room for', () => {
  const { lines, records, logger } = recordingLogger();
  const long = 'x'.repeat(1_000_000);
  logger.info(long, { deep: [{ long }], short: 'kept' });
  // No item is long enough to cut, yet 100,000 of them at four characters each make about 400,000,
  // so all fields are dropped.
  logger.info(long, { many: Array.from({ length: 100_000 }, () => 'x') });
  expect(lines.every(({ length }) => length <= 8000)).toBe(true);
  const [cut, bare] = records();
  expect(cut.short).toBe('kept');
  expect([cut.message, cut.deep[0].long, bare.message]).toEqual(
    Array.from({ length: 3 }, () => `${'x'.repeat(2000)}… [truncated]`),
  );
  expect(bare.fields_dropped).toBe(true);
});

// Of the levels here only "warn" is kept. In the third case the JSON around the text takes 11
// characters, and 8989 more make 9000; in the last, the bigint makes JSON.stringify throw.
test.each([
  [
    { level: 'info', message: 'x'.repeat(5000) },
    { level: 'error', message: `${'x'.repeat(4000)}… [truncated]` },
  ],
  [
    { level: 'warn', message: 'a', fields: { source: 'react' } },
    { level: 'warn', message: 'a', source: 'react' },
  ],
  [
    { message: 'a', fields: { text: 'x'.repeat(8989) } },
    { level: 'error', message: 'a', oversized: 9000 },
  ],
  [
    { message: 'a', fields: ['x'] },
    { level: 'error', message: 'a' },
  ],
  [
    { message: 'a', fields: { big: 1n } },
    { level: 'error', message: 'a' },
  ],
])('what the page reports is cut to size, case %#', (payload, record) => {
  const { records, logger } = recordingLogger();
  recordFromRenderer(payload, logger);
  expect(records()).toEqual([{ ...record, time: expect.any(String), module: 'main' }]);
});

test.each([null, 'text', ['text'], {}, { message: '' }, { message: 1 }])('%j from the page is no record', (payload) => {
  const { lines, logger } = recordingLogger();
  expect(recordFromRenderer(payload, logger)).toBeNull();
  expect(lines).toEqual([]);
});

test('a console that was closed does not end the program, another failure of it does', () => {
  const stream = new EventEmitter();
  const fail = (code: string) => () => stream.emit('error', Object.assign(new Error(code), { code }));
  guardConsoleStreams([stream]);
  // Must add nothing: with the guard attached twice the listener count would be 2, and ENOSPC
  // would be swallowed.
  guardConsoleStreams([stream]);
  expect(fail('EPIPE')).not.toThrow();
  expect(fail('EIO')).not.toThrow();
  expect(fail('ENOSPC')).toThrow('ENOSPC');
  // With a second listener present, the guard leaves the error to it.
  stream.on('error', () => {});
  expect(fail('ENOSPC')).not.toThrow();
});
