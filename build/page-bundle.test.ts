/*
 * Builds two entry points with Vite in memory and inspects the chunks that come out, without
 * running any page. The first build has to end as one chunk that leans on nothing outside itself.
 * The second follows static imports from the window's first chunks and demands that no heavy
 * module is among them. Neither build reads a config file, so the options given here decide the
 * result.
 */
import { fileURLToPath } from 'node:url';
import { build } from 'vite';
import { expect, test } from 'vitest';
import { plugins } from './plugins.ts';

test('a page without Node can take in all that reads and draws a dashboard', async () => {
  const input = fileURLToPath(new URL('../src/dashboard-spec/shown/read-shown-spec.ts', import.meta.url));
  const built = await build({
    configFile: false,
    logLevel: 'silent',
    build: { write: false, minify: false, rollupOptions: { input, preserveEntrySignatures: 'strict' } },
  });
  // `build` can also give a watcher, which the cast rules out by its `on`: no watching is asked
  // for here.
  const { output } = Array.isArray(built) ? built[0]! : (built as Exclude<typeof built, { on: unknown }>);
  const [page] = output;
  expect(page).toMatchObject({ exports: expect.arrayContaining(['readShownSpec']), imports: [] });
  expect(page.code).not.toMatch(/__vite-browser-external|\brequire\(/);
});

const COMES_LATER = [
  /node_modules\/(?:echarts|zrender|zod)\//,
  /\/dashboards\/(?:charts|data|view)\/.+\.tsx/,
  /\/settings-dialog\.tsx/,
  /\/all-icons\.ts/,
];

test('dashboards, settings and the whole set of icons come with the first need of them, not with the start', async () => {
  const root = fileURLToPath(new URL('../src/renderer', import.meta.url));
  const built = await build({
    ...{ configFile: false, logLevel: 'silent', root, plugins: plugins() },
    build: { write: false, minify: false, rolldownOptions: { input: `${root}/index.html` } },
  });
  const { output } = Array.isArray(built) ? built[0]! : (built as Exclude<typeof built, { on: unknown }>);
  const chunks = new Map(output.flatMap((file) => (file.type === 'chunk' ? [[file.fileName, file]] : [])));
  // Follows `imports` and leaves `dynamicImports` alone, so what sits behind `import()` isn't
  // counted. The shared `seen` ends cycles and keeps a chunk from being listed twice.
  const modulesWith = (name: string, seen = new Set<string>()): string[] => {
    const chunk = chunks.get(name);
    if (!chunk || seen.has(name)) return [];
    seen.add(name);
    return [...chunk.moduleIds, ...chunk.imports.flatMap((other) => modulesWith(other, seen))];
  };
  const startOf = (part: string) =>
    [...chunks.values()].find(({ moduleIds }) => moduleIds.some((id) => id.endsWith(part)))!;
  const start = ['/main.tsx', '/workspace/workspace.tsx'].flatMap((part) => modulesWith(startOf(part).fileName));
  // Without this, a walk that found too little would let the next check pass on an empty list.
  expect(start.some((id) => id.endsWith('/panel/artifact-panel.tsx'))).toBe(true);
  expect(start.filter((id) => COMES_LATER.some((part) => part.test(id)))).toEqual([]);
});
