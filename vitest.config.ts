import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { plugins } from './build/plugins.ts';
import { findChromium } from './src/platform/find-chromium.mjs';

const viewport = { width: 1280, height: 800 };
const chromium = findChromium();

export default defineConfig({
  plugins: plugins(),
  // Without this, the first run after a new package is imported fails.
  optimizeDeps: { force: true },
  test: {
    projects: [
      {
        extends: true,
        test: {
          name: 'node',
          include: ['src/**/*.test.ts', 'stand-ins/**/*.test.ts'],
          exclude: ['**/*.browser.test.*'],
          isolate: false,
        },
      },
      {
        extends: true,
        test: {
          name: 'browser',
          include: ['src/**/*.browser.test.{ts,tsx}'],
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
          testTimeout: 30_000,
          hookTimeout: 60_000,
        },
      },
    ],
  },
});
