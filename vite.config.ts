import { resolve } from 'node:path';
import { defineConfig } from 'vite';
import { forNode } from './build/for-node.ts';
import { drawnFirst, plugins } from './build/plugins.ts';
import { viewer, viewerFiles } from './build/viewer.ts';
import manifest from './package.json' with { type: 'json' };

/**
 * Resolves against the folder of this config, so the paths hold whatever directory the command is
 * started from.
 */
const at = (path: string) => resolve(import.meta.dirname, path);

/**
 * The root is src/renderer, which leaves dist/renderer outside it; Vite does not empty such a
 * folder unless emptyOutDir says so. The relative base lets the built pages find their assets from
 * whichever folder they are opened in.
 */
export default defineConfig({
  root: at('src/renderer'),
  base: './',
  plugins: [plugins(), drawnFirst(), viewerFiles()],
  environments: {
    client: {
      build: {
        outDir: at('dist/renderer'),
        emptyOutDir: true,
        // The page's policy takes no font out of a stylesheet.
        assetsInlineLimit: 0,
        // Nothing of it is downloaded.
        chunkSizeWarningLimit: Number.POSITIVE_INFINITY,
        rolldownOptions: { input: [at('src/renderer/index.html'), at('src/renderer/print.html')] },
      },
    },
    viewer: viewer(at('src/export/viewer.tsx'), at('dist/export')),
    main: {
      ...forNode({ input: { main: at('src/main/main.ts') }, outDir: at('dist/main'), external: ['@napi-rs/keyring'] }),
      // A development build; `npm run package` makes those for people.
      define: {
        'import.meta.env.ORVANTA_PACKAGED': 'false',
        'import.meta.env.ORVANTA_VERSION': JSON.stringify(manifest.version),
        'import.meta.env.ORVANTA_DEFAULT_SERVER_URL': '""',
        'import.meta.env.ORVANTA_BLENDER_ADDON_URL': JSON.stringify(process.env.ORVANTA_BLENDER_ADDON_URL ?? ''),
        'import.meta.env.ORVANTA_BLENDER_ADDON_SHA256': JSON.stringify(process.env.ORVANTA_BLENDER_ADDON_SHA256 ?? ''),
      },
    },
    standIns: forNode({
      input: {
        box: at('stand-ins/box/main.ts'),
        engine: at('stand-ins/engine/main.ts'),
        office: at('stand-ins/drivers/main.ts'),
      },
      outDir: at('dist/stand-ins'),
      external: ['libsql', 'playwright', '@ironcalc/wasm'],
    }),
  },
  builder: {
    buildApp: async (builder) => {
      // All builds start together, so none may rely on the output of another. The first failure
      // rejects the whole run.
      await Promise.all(Object.values(builder.environments).map((environment) => builder.build(environment)));
    },
  },
});
