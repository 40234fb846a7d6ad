/*
 * Lays out small packages in a temporary `node_modules` and checks which texts a build gets from
 * them, and that it is refused when a package has none.
 */
import { existsSync, mkdirSync, mkdtempSync, readdirSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { copyLicences, packageOf } from './licences.ts';

const folder = mkdtempSync(join(tmpdir(), 'orvanta-licences-'));

function installed(name: string, ...texts: string[]): string {
  const place = join(folder, 'node_modules', name);
  mkdirSync(place, { recursive: true });
  writeFileSync(join(place, 'package.json'), JSON.stringify({ name, version: '1.0.0' }));
  for (const text of texts) writeFileSync(join(place, text), text);
  return place;
}

test('a build takes the licences of all that went into it, and none without them', async () => {
  const chart = installed('chart', 'LICENSE', 'NOTICE', 'chart.js');
  // It brings no text of its own, so the licence expected below has to come from the known ones.
  const engine = installed('@duckdb/duckdb-wasm');
  expect(packageOf(join(engine, 'dist/engine.js'))).toBe(engine);
  expect(packageOf('/home/me/orvanta/src/main/main.ts')).toBe(null);

  const build = join(folder, 'build');
  // `chart` is named twice but copied once, and its `chart.js` stays behind because the name is
  // not that of a licence.
  await copyLicences([chart, engine, chart], build);
  expect(readdirSync(join(build, 'licences/chart 1.0.0'))).toEqual(['LICENSE', 'NOTICE']);
  // The slash of a scoped name becomes a plus, which keeps one folder for each package.
  expect(existsSync(join(build, 'licences/@duckdb+duckdb-wasm 1.0.0/LICENSE'))).toBe(true);
  const refused = copyLicences([chart, installed('silent', 'readme.md')], build);
  await expect(refused).rejects.toThrow('No licence is known of silent 1.0.0');
});
