import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { bundledTests } from './build/bundled-tests.ts';
import { LongTestsEarly } from './build/long-tests-early.ts';
import { plugins } from './build/plugins.ts';
import { findChromium } from './src/platform/find-chromium.mjs';

const viewport = { width: 1280, height: 800 };
const chromium = findChromium();

// What the tests and their programs leave behind goes with the run. This file is read once for each project.
const PREFIX = 'orvanta-tests-';
if (!basename(tmpdir()).startsWith(PREFIX)) {
  const leftovers = mkdtempSync(join(tmpdir(), PREFIX));
  process.env.TMPDIR = leftovers;
  process.on('exit', () => rmSync(leftovers, { recursive: true, force: true, maxRetries: 3 }));
}

export default defineConfig({
  plugins: plugins(),
  // Each browser test loads the page's many modules anew: from its cache, unless somebody may be changing them.
  ...(process.argv.includes('run') && { server: { headers: { 'cache-control': 'max-age=3600' } } }),
  // Without this, the first run after a new package is imported fails.
  optimizeDeps: { force: true },
  // Runs beside each other must not write into one.
  cacheDir: join(tmpdir(), 'vite'),
  test: {
    expect: { poll: { timeout: 10_000 } },
    sequence: { sequencer: LongTestsEarly },
    // Whole programs and browsers need the machine for themselves: the groups run one after another.
    projects: [
      {
        extends: true,
        test: {
          name: 'node',
          include: ['{src,stand-ins,build,packaging}/**/*.test.ts'],
          exclude: ['**/*.browser.test.*'],
          isolate: false,
          testTimeout: 20_000,
          hookTimeout: 20_000,
          sequence: { groupOrder: 0 },
        },
      },
      {
        extends: true,
        // For a few files it would take longer than it saves.
        plugins: [process.argv.at(-1) === 'run' && bundledTests(import.meta.dirname)],
        test: {
          name: 'browser',
          sequence: { groupOrder: 1 },
          include: ['src/**/*.browser.test.{ts,tsx}'],
          testTimeout: 30_000,
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            viewport,
            provider: playwright({
              launchOptions: { ...(chromium && { executablePath: chromium }) },
              contextOptions: { viewport },
            }),
            instances: [{ browser: 'chromium' }],
          },
        },
      },
      {
        extends: true,
        test: {
          name: 'e2e',
          include: ['e2e/**/*.test.ts'],
          globalSetup: ['e2e/build-first.ts'],
          isolate: false,
          // Each test runs a dozen processes: more at a time take as long, and each of them takes longer.
          maxWorkers: '50%',
          sequence: { groupOrder: 2 },
          testTimeout: 60_000,
          hookTimeout: 60_000,
        },
      },
    ],
  },
});
