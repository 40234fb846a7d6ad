import { readFile } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';
import { gzip } from 'node:zlib';
import type { EnvironmentOptions, Plugin, Rolldown } from 'vite';
import { VIEWER_FILES } from '../src/shared/html-export.ts';

/** What the page that people send to each other is made of: one script, one stylesheet and its SQL engine. */
export const viewer = (input: string, outDir: string): EnvironmentOptions => ({
  consumer: 'client',
  build: {
    outDir,
    emptyOutDir: true,
    // The page has nothing beside it.
    assetsInlineLimit: () => true,
    cssCodeSplit: false,
    modulePreload: false,
    chunkSizeWarningLimit: Number.POSITIVE_INFINITY,
    rolldownOptions: {
      input,
      output: { codeSplitting: false, entryFileNames: VIEWER_FILES.js, assetFileNames: VIEWER_FILES.css },
    },
  },
});

export function viewerFiles(): Plugin {
  let engine: ReturnType<typeof packedEngine>;
  return {
    name: 'viewer-files',
    applyToEnvironment: ({ name }) => name === 'viewer',
    buildStart() {
      // Beside the bundling, it costs no time.
      engine = packedEngine();
    },
    async generateBundle(_, bundle) {
      const unknown = Object.keys(bundle).filter((name) => name !== VIEWER_FILES.js && name !== VIEWER_FILES.css);
      if (unknown.length > 0) this.error(`The page of a dashboard can't carry ${unknown.join(', ')}`);
      const script = bundle[VIEWER_FILES.js] as Rolldown.OutputChunk;
      const flaw = flawInPage(script.code, (code) => this.parse(code));
      if (flaw) this.error(`The viewer of dashboards holds ${flaw}: inside a page it would read differently`);
      const originalFileName = engineFile('duckdb-eh.wasm');
      for (const [fileName, source] of await engine)
        this.emitFile({ type: 'asset', fileName, source, originalFileName });
    },
  };
}

async function packedEngine(): Promise<(readonly [name: string, content: Uint8Array])[]> {
  const worker = await readFile(engineFile('duckdb-browser-eh.worker.js'), 'utf8');
  // Browsers complain about a map that they can't find.
  const workerCode = worker.replace(/^\/\/# sourceMappingURL=.*$/m, '');
  const wasm = await readFile(engineFile('duckdb-eh.wasm'));
  return Promise.all([
    packed(workerCode).then((content) => [VIEWER_FILES.engineWorkerGz, content] as const),
    packed(wasm).then((content) => [VIEWER_FILES.engineWasmGz, content] as const),
  ]);
}

const packed = promisify<string | Uint8Array, Uint8Array>(gzip);
const engineFile = (name: string) => fileURLToPath(import.meta.resolve(`@duckdb/duckdb-wasm/dist/${name}`));

/**
 * Names what would not survive inside a page. A browser rewrites some characters, and with them the hash that lets the script
 * run. Marks that end or hide a script get a backslash there, which only strings bear.
 */
export function flawInPage(code: string, parse: (code: string) => unknown): string | null {
  if (code.includes('\r')) return 'a carriage return';
  if (code.includes('\0')) return 'a null character';
  const escaped = code.replace(/<(?=!--|\/script)/gi, '<\\');
  if (escaped === code) return null;
  try {
    parse(escaped);
    return null;
  } catch {
    return '"<!--" or "</script" outside a string';
  }
}
