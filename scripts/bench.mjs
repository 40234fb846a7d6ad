// Prints how quick the program is, each figure as a ratio to something measured in the same run.
import { fileURLToPath } from 'node:url';
import { runnerImport } from 'vite';
import { buildWhatChanged } from './build.mjs';

await buildWhatChanged();
const bench = fileURLToPath(new URL('../bench/bench.ts', import.meta.url));
/** @type {{ module: { printFigures: () => Promise<void> } }} */
const { module } = await runnerImport(bench, { logLevel: 'warn' });
await module.printFigures();
