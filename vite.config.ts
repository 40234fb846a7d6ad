import { resolve } from 'node:path';
import { defineConfig } from 'vite';
import { drawnFirst, plugins } from './build/plugins.ts';
import { viewer, viewerFiles } from './build/viewer.ts';
import manifest from './package.json' with { type: 'json' };

const at = (path: string) => resolve(import.meta.dirname, path);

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
      consumer: 'server',
      // One file is read faster than hundreds, and a packaged build has no node_modules.
      resolve: { noExternal: true, external: ['@napi-rs/keyring'] },
      // Builds for people are made with ORVANTA_PACKAGED=1; all others are development builds.
      define: {
        'import.meta.env.ORVANTA_PACKAGED': JSON.stringify(process.env.ORVANTA_PACKAGED === '1'),
        'import.meta.env.ORVANTA_VERSION': JSON.stringify(manifest.version),
        'import.meta.env.ORVANTA_BLENDER_ADDON_URL': JSON.stringify(process.env.ORVANTA_BLENDER_ADDON_URL ?? ''),
        'import.meta.env.ORVANTA_BLENDER_ADDON_SHA256': JSON.stringify(process.env.ORVANTA_BLENDER_ADDON_SHA256 ?? ''),
      },
      build: {
        outDir: at('dist/main'),
        emptyOutDir: true,
        target: 'node20',
        sourcemap: true,
        minify: false,
        rolldownOptions: {
          input: { main: at('src/main/main.ts') },
          output: { entryFileNames: '[name].js' },
        },
      },
    },
    standIns: {
      consumer: 'server',
      resolve: { noExternal: true, external: ['libsql', 'playwright', '@ironcalc/wasm'] },
      build: {
        outDir: at('dist/stand-ins'),
        emptyOutDir: true,
        target: 'node20',
        sourcemap: true,
        minify: false,
        rolldownOptions: {
          input: {
            box: at('stand-ins/box/main.ts'),
            engine: at('stand-ins/engine/main.ts'),
            office: at('stand-ins/drivers/main.ts'),
          },
          output: { entryFileNames: '[name].js' },
        },
      },
    },
  },
  builder: {
    buildApp: async (builder) => {
      await Promise.all(Object.values(builder.environments).map((environment) => builder.build(environment)));
    },
  },
});
