import { fileURLToPath } from 'node:url';
import { build } from 'vite';
import { expect, test } from 'vitest';

test('a page without Node can take in all that reads and draws a dashboard', async () => {
  const input = fileURLToPath(new URL('../src/dashboard-spec/shown/read-shown-spec.ts', import.meta.url));
  const built = await build({
    configFile: false,
    logLevel: 'silent',
    build: { write: false, minify: false, rollupOptions: { input, preserveEntrySignatures: 'strict' } },
  });
  const { output } = Array.isArray(built) ? built[0]! : (built as Exclude<typeof built, { on: unknown }>);
  const [page] = output;
  expect(page).toMatchObject({ exports: expect.arrayContaining(['readShownSpec']), imports: [] });
  expect(page.code).not.toMatch(/__vite-browser-external|\brequire\(/);
});
