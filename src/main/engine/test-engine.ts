import { chmodSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { build } from 'vite';

let launcher: Promise<string> | null = null;

/** The practice engine, built from its sources: the path of a program that starts it. */
export function testEngine(): Promise<string> {
  launcher ??= buildEngine();
  return launcher;
}

async function buildEngine(): Promise<string> {
  const folder = temporaryFolder();
  await build({
    configFile: false,
    logLevel: 'error',
    build: { ssr: resolve('stand-ins/engine/main.ts'), outDir: folder, rolldownOptions: { output: { format: 'es' } } },
    ssr: { noExternal: true },
  });
  const path = join(folder, 'engine');
  writeFileSync(join(folder, 'package.json'), '{"type":"module"}');
  writeFileSync(path, `#!/bin/sh\nexec '${process.execPath}' '${join(folder, 'main.js')}' "$@" --launcher "$0"\n`);
  chmodSync(path, 0o755);
  return path;
}

export function temporaryFolder(): string {
  return mkdtempSync(join(tmpdir(), 'orvanta-test-'));
}
