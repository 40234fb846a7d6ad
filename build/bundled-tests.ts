import { readdirSync } from 'node:fs';
import type { ServerResponse } from 'node:http';
import { basename, dirname, join, relative, resolve } from 'node:path';
import { build, type Connect, type Plugin, type Rolldown } from 'vite';

const TEST = /\.browser\.test\.tsx?$/;
const BUNDLE = /[^/]+\.bundle\.js$/;
const SENT_MAP = /\n\/\/# sourceMappingURL=data:.*\s*$/;

/** Code with the map to its sources, by the file that Vite knows it as. */
type Bundles = ReadonlyMap<string, Pick<Rolldown.OutputChunk, 'code' | 'map'>>;

/**
 * Each file of browser tests loads all that it imports anew: some dozens of bundles, packages included, take the browser
 * less time than many hundreds of modules. Each test still runs what it imports and nothing else.
 */
export function bundledTests(root: string): Plugin {
  let bundles: Promise<Bundles> | undefined;
  return {
    name: 'bundled-tests',
    enforce: 'pre',
    // Only the test runner's own packages are left to prepare, and it names them.
    config: () => ({ optimizeDeps: { noDiscovery: true } }),
    configureServer: ({ middlewares }) => void middlewares.use(keepSourceMaps),
    resolveId: { filter: { id: BUNDLE }, handler: (id) => join(root, basename(id)) },
    load: {
      filter: { id: [TEST, BUNDLE] },
      async handler(id) {
        bundles ??= bundleTests(root);
        return (await bundles).get(id);
      },
    },
  };
}

/** Failures are traced to their sources on this side. Sent along, the maps would be most of what a page loads. */
const keepSourceMaps: Connect.NextHandleFunction = (_request, response, next) => {
  const end = response.end.bind(response) as (...args: unknown[]) => ServerResponse;
  response.end = (content?: unknown, ...more: unknown[]) =>
    end(typeof content === 'string' ? content.replace(SENT_MAP, '') : content, ...more);
  next();
};

async function bundleTests(root: string): Promise<Bundles> {
  const source = join(root, 'src');
  const tests = readdirSync(source, { recursive: true, encoding: 'utf8' }).filter((file) => TEST.test(file));
  const names = { entryFileNames: '[name]-[hash].bundle.js', chunkFileNames: '[name]-[hash].bundle.js' };
  const [result] = (await build({
    configFile: false,
    logLevel: 'error',
    root,
    define: { 'process.env.NODE_ENV': '"test"' },
    plugins: [leftToServer(root)],
    build: {
      write: false,
      outDir: root,
      target: 'esnext',
      minify: false,
      sourcemap: 'hidden',
      lib: { entry: tests.map((file) => join(source, file)), formats: ['es'] },
      rolldownOptions: { output: names },
    },
  })) as Rolldown.RolldownOutput[];
  const bundles = result?.output.filter((item) => item.type === 'chunk') ?? [];
  const fromRoot = (path: string | null) => path && resolve(root, path);
  return new Map(
    bundles.map(({ code, map, fileName, isEntry, facadeModuleId }) => [
      (isEntry && facadeModuleId) || join(root, fileName),
      { code, map: map && { ...map, sources: map.sources.map(fromRoot) } },
    ]),
  );
}

/** Styles, workers and texts go the way that they go without bundles. */
function leftToServer(root: string): Plugin {
  return {
    name: 'left-to-server',
    enforce: 'pre',
    resolveId: {
      filter: { id: [/^vitest(\/|$)/, /\.css$/, /\?/] },
      handler: (id, importer) => ({
        id: id.startsWith('.') && importer ? resolve(dirname(importer), id) : id,
        external: 'absolute',
      }),
    },
    transform: {
      filter: { code: 'new Worker(new URL(' },
      handler: (code, id) =>
        code.replaceAll(
          /new URL\('(\.[^']+)', import\.meta\.url\)/g,
          (_, file) => `'/${relative(root, resolve(dirname(id), file))}?worker_file&type=module'`,
        ),
    },
  };
}
