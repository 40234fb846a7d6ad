/*
 * Builds the parts of the program with Vite, side by side, and notes which source files went into
 * them. One plugin instance serves all the parts and adds to one set, which is complete only when
 * every build has ended. Sources of our own land in that set beside those of packages.
 */
import { join, resolve } from 'node:path';
import { createBuilder, type Plugin } from 'vite';
import { forNode } from '../build/for-node.ts';

const ENGINE = resolve(import.meta.dirname, '../stand-ins/engine/main.ts');

interface Build {
  /** Where `dist` is put. */
  readonly folder: string;
  /** The organisation's own server; empty where it names none. */
  readonly serverUrl: string;
  /** Where the practice engine is put; null where another goes in. */
  readonly engineFolder: string | null;
}

/** Builds the program for people. Gives the files of packages that went into it. */
export async function buildProgram({ folder, serverUrl, engineFolder }: Build): Promise<ReadonlySet<string>> {
  const files = new Set<string>();
  const inFolder = (name: string) => ({ outDir: join(folder, 'dist', name), sourcemap: false });
  const builder = await createBuilder({
    logLevel: 'error',
    plugins: [noteFiles(files)],
    environments: {
      client: { build: inFolder('renderer') },
      viewer: { build: inFolder('export') },
      main: {
        define: {
          'import.meta.env.ORVANTA_PACKAGED': 'true',
          'import.meta.env.ORVANTA_DEFAULT_SERVER_URL': JSON.stringify(serverUrl),
        },
        build: inFolder('main'),
      },
      ...(engineFolder !== null && {
        engine: forNode({ input: { engine: ENGINE }, outDir: engineFolder, sourcemap: false }),
      }),
    },
  });
  const { client, viewer, main, engine } = builder.environments;
  // Without an engine folder no environment has the name `engine`, so its value is undefined and
  // must be dropped before building.
  const parts = [client, viewer, main, engine].filter((part) => part !== undefined);
  await Promise.all(parts.map((part) => builder.build(part)));
  return files;
}

function noteFiles(files: Set<string>): Plugin {
  return {
    name: 'note-files',
    generateBundle(_, bundle) {
      for (const item of Object.values(bundle)) {
        const { root } = this.environment.config;
        // An asset knows the files it was made from, a chunk the modules it holds.
        const sources = item.type === 'asset' ? item.originalFileNames : item.moduleIds;
        for (const source of sources) {
          // Relative names are taken from the project's root; absolute ones stay as they are.
          files.add(resolve(root, source));
          // These are added as they stand, without the root. A source that is no known module, or
          // has no such list, adds nothing.
          for (const used of this.getModuleInfo(source)?.meta.textOf ?? []) files.add(used);
        }
      }
    },
  };
}
