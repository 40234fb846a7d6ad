/*
 * Runs bundle collection end to end: a test writes logs into a temporary folder, collects them,
 * then looks at the manifest, at what the system's tar unpacks, or at both. The awaited way and
 * the one that returns directly are both exercised. The cases cover the time window, the account
 * filter, scrubbing, lines split between reads, shrinking to a limit and leaving the event loop
 * free. A fresh folder before each test keeps their logs apart.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import type { BundleSource } from './bundle-members.ts';
import { collectBundle, collectBundleAtOnce } from './collect-bundle.ts';
import type { Bundle } from './pack-bundle.ts';

/**
 * Taken once, so that log times and the window's edge are reckoned from the same moment and exact
 * comparisons hold.
 */
const NOW = Date.now();
const MINUTE = 60_000;
const TOKEN = 'session-token-1';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'bundle-'));
  mkdirSync(join(folder, 'logs'));
});

const write = (name: string, lines: readonly (string | object)[]) =>
  writeFileSync(
    join(folder, name),
    lines.map((line) => `${typeof line === 'string' ? line : JSON.stringify(line)}\n`).join(''),
  );
const ago = (minutes: number) => new Date(NOW - minutes * MINUTE).toISOString();
const sourceOf = (rest: Partial<BundleSource> = {}): BundleSource => ({
  kind: 'manual',
  now: NOW,
  logsDir: join(folder, 'logs'),
  secrets: [TOKEN],
  ...rest,
});

/** Opens the archive as a person would. */
function unpack({ archive }: Pick<Bundle, 'archive'>) {
  const target = mkdtempSync(join(tmpdir(), 'unpacked-'));
  const file = join(target, 'bundle.tar.gz');
  writeFileSync(file, archive);
  const names = execFileSync('tar', ['xvzf', file, '-C', target], { encoding: 'utf8' }).trim().split('\n');
  const text = (name: string) => readFileSync(join(target, name), 'utf8');
  return { names, text, bytes: (name: string) => readFileSync(join(target, name)) };
}

test('carries the logs of the last hour, the facts and the pictures, and says what went in', async () => {
  mkdirSync(join(folder, 'engine'));
  // Against a window of 60 minutes the first line stays and the second goes; a line without a time
  // counts as written at the window's start, so it stays.
  write('engine/own.log', [`${ago(5)} loaded`, `${ago(70)} too old`, 'no time']);
  write('secret.txt', ['not a log of the engine']);
  symlinkSync(join(folder, 'secret.txt'), join(folder, 'engine/linked.log'));
  // With anna named, boris's line and the one without an account stay out; the manifest's 2 lines
  // are anna's here and hers in the rotated file, which is read first.
  write('logs/engine.log', [
    { account: 'anna', time: ago(2), n: 2 },
    { account: 'boris', time: ago(2) },
    { time: ago(2) },
  ]);
  write('logs/engine.1.log', [{ account: 'anna', time: ago(3), n: 1 }]);
  // Here a line without an account does get in, unlike in the engine's log; a numeric time is
  // taken as milliseconds.
  write('logs/orvanta.log', [
    { time: ago(1) },
    { account: 'boris', time: ago(1) },
    { time: ago(61) },
    { time: NOW, n: 3 },
  ]);
  // 700,000 bytes are 1,367 tar blocks of 512 and 96 bytes over, so 416 bytes of filling must
  // follow before the next picture's header.
  const png = new Uint8Array(700_000).map((_, at) => at * 7);
  const bundle = await collectBundle(
    sourceOf({
      account: 'anna',
      engineDataDir: join(folder, 'engine'),
      facts: { appVersion: '1.2.3' },
      images: [
        { mime: 'image/png', bytes: png },
        { mime: 'image/jpeg', bytes: new Uint8Array([1, 2]) },
      ],
    }),
  );

  const { names, text, bytes } = unpack(bundle);
  expect(names).toEqual([
    'opencode.log',
    'engine.log',
    'desktop.log',
    'facts.json',
    'manifest.json',
    'images/image-1.png',
    'images/image-2.jpg',
  ]);
  expect(text('opencode.log')).toBe(`${ago(5)} loaded\nno time\n`);
  expect(text('engine.log').match(/"n":\d/g)).toEqual(['"n":1', '"n":2']);
  expect(text('desktop.log')).toBe(`${JSON.stringify({ time: ago(1) })}\n${JSON.stringify({ time: NOW, n: 3 })}\n`);
  expect(JSON.parse(text('facts.json'))).toEqual({ appVersion: '1.2.3' });
  expect(bytes('images/image-1.png').equals(png)).toBe(true);
  // facts.json counts as one line, though its JSON is indented over several, because it is
  // appended as a single string.
  expect(JSON.parse(text('manifest.json'))).toEqual({
    kind: 'manual',
    createdAtMs: NOW,
    windowStartMs: NOW - 60 * MINUTE,
    files: ['opencode.log', 'engine.log', 'desktop.log', 'facts.json'].map((name) => ({
      name,
      bytes: bytes(name).length,
      lines: name === 'facts.json' ? 1 : 2,
    })),
    images: [
      { name: 'images/image-1.png', mime: 'image/png', bytes: 700_000 },
      { name: 'images/image-2.jpg', mime: 'image/jpeg', bytes: 2 },
    ],
    omitted: ['driver.log: надстройки Word на этой системе нет'],
    truncated: [],
    scrubHit: false,
  });
});

test('an automatic one takes the last quarter of an hour, and of the engine only its own words', () => {
  // The first line is older than 15 minutes and the last belongs to another account, so neither is
  // counted; the record without a stream is the one reported as sifted out.
  write('logs/engine.log', [
    { account: 'anna', stream: 'stdout', time: ago(20) },
    { account: 'anna', stream: 'stderr', time: ago(3), said: 'boom' },
    { account: 'anna', event: 'session.idle', time: ago(3) },
    { account: 'boris', stream: 'stdout', time: ago(3) },
  ]);
  const bundle = collectBundleAtOnce(sourceOf({ kind: 'automatic', account: 'anna', engineDataDir: folder }));
  const { names, text } = unpack(bundle);
  expect(names).toEqual(['engine.log', 'manifest.json']);
  expect(text('engine.log')).toContain('boom');
  expect(text('engine.log').split('\n')).toHaveLength(2);
  expect(bundle.manifest.omitted).toEqual([
    'opencode: не входит в автоматический бандл',
    'engine: взят только помеченный вывод, остальное отсеяно (строк: 1)',
    'desktop.log: пусто за окно',
  ]);
});

test('nobody known means nobody’s lines, and every absent log is noted', async () => {
  write('logs/engine.log', [{ account: 'anna', time: ago(1) }]);
  write('logs/orvanta.log', [{ account: 'anna', time: ago(1) }]);
  // A null account matches no line, and a driver log with a path but no file gives a different
  // note from one without a path.
  const { manifest } = await collectBundle(sourceOf({ account: null, wordDriverLog: join(folder, 'driver.log') }));
  expect(manifest.files).toEqual([]);
  expect(manifest.omitted).toEqual([
    'opencode: каталог движка не назван',
    'engine.log: движок в этом окне не писал',
    'desktop.log: пусто за окно',
    'driver.log: файла журнала надстройки Word нет',
  ]);
});

test('no secret gets in, whether in a line, a key or the facts', async () => {
  // The token stands once in a value and once as a key; the Bearer value isn't among the secrets
  // and must be caught by its form.
  write('logs/orvanta.log', [
    { time: ago(1), message: `token ${TOKEN}` },
    { time: ago(1), [TOKEN]: 'Bearer abc def' },
  ]);
  const bundle = await collectBundle(sourceOf({ facts: { deep: [{ [TOKEN]: TOKEN }] } }));
  const { names, text } = unpack(bundle);
  const everything = names.map(text).join('');
  expect(everything).not.toContain(TOKEN);
  expect(everything).not.toContain('abc');
  expect(text('desktop.log')).toContain('token [redacted]');
  expect(bundle.manifest.scrubHit).toBe(true);
});

test('lines longer than a piece of reading, in Russian and without an end, come through whole', async () => {
  // Each Ё takes two bytes, so this line spans four reads of 256 KiB. 43 bytes precede the first
  // Ё, which makes the first read end in the middle of a letter.
  const long = { time: ago(1), text: 'Ё'.repeat(400_000) };
  writeFileSync(join(folder, 'logs/orvanta.log'), `${JSON.stringify(long)}\r\n\r\n${JSON.stringify({ last: true })}`);
  const { text } = unpack(await collectBundle(sourceOf()));
  expect(text('desktop.log')).toBe(`${JSON.stringify(long)}\n{"last":true}\n`);
});

test('what is too big loses its oldest lines, the longest log first, and says how many', () => {
  // The bytes repeat every 251 seeds, so equal lines lie about 35 KB apart, beyond the 32 KB that
  // deflate looks back, and the logs stay hard to compress.
  const noise = (seed: number) =>
    Buffer.from(Array.from({ length: 90 }, (_, at) => (seed * 31 + at * seed * 17) % 251));
  const lines = (count: number) => Array.from({ length: count }, (_, n) => ({ n, noise: noise(n).toString('base64') }));
  write('logs/orvanta.log', lines(3000));
  write('logs/engine.log', lines(100));
  const whole = collectBundleAtOnce(sourceOf());
  const limit = Math.floor(whole.archive.length * 0.7);
  const { archive, manifest } = collectBundleAtOnce(sourceOf({ limits: { archiveBytes: limit } }));
  const { text } = unpack({ archive });

  const left = text('desktop.log').trim().split('\n');
  // The truncation note enters the manifest after the size was checked, so the archive may end
  // slightly above the limit.
  expect(archive.length).toBeLessThan(limit + 200);
  // A fifth goes at each cut: 3000 less 600, then less 480, then less 384.
  expect([2400, 1920, 1536]).toContain(left.length);
  expect(JSON.parse(left[0] ?? '')).toMatchObject({ n: 3000 - left.length });
  expect(JSON.parse(left.at(-1) ?? '')).toMatchObject({ n: 2999 });
  expect(text('engine.log').trim().split('\n')).toHaveLength(100);
  expect(manifest.truncated).toEqual([`desktop.log: снято самых старых строк — ${3000 - left.length}`]);

  // Both logs are cut to nothing and so drop out of the manifest, while facts.json stays because
  // it is marked whole.
  const hopeless = collectBundleAtOnce(sourceOf({ facts: { a: 1 }, limits: { archiveBytes: 10 } }));
  expect(hopeless.manifest.files.map(({ name }) => name)).toEqual(['facts.json']);
  expect(hopeless.manifest.truncated.at(-1)).toBe('бандл не влезает в потолок 10 байт даже без содержимого');
});

test('a big bundle is read and packed while the process goes on', async () => {
  const line = `${JSON.stringify({ time: ago(1), message: 'Отчёт готов', path: '/v1/threads/abcdef/checkpoints' })}\n`;
  for (const name of ['orvanta.log', 'orvanta.1.log', 'engine.log']) {
    writeFileSync(join(folder, 'logs', name), line.repeat((10 * 1024 * 1024) / line.length));
  }
  let turns = 0;
  // The timer fires only when the event loop gets a turn; a run that blocked throughout would
  // leave the count at 0.
  const counting = setInterval(() => turns++, 5);
  await collectBundle(sourceOf());
  clearInterval(counting);
  expect(turns).toBeGreaterThan(20);
});
