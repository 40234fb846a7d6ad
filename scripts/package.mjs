// Makes Orvanta for people who have no Node, and prints where it lies. Another folder than `packages` can be named.
import { resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { runnerImport } from 'vite';

// React has a slower form for those who develop with it.
process.env.NODE_ENV = 'production';
const root = fileURLToPath(new URL('..', import.meta.url));
const into = resolve(process.argv[2] ?? `${root}/packages`);
/** @type {{ module: { makePackage: (into: string) => Promise<readonly string[]> } }} */
const { module } = await runnerImport(`${root}/packaging/make-package.ts`, { logLevel: 'warn', configFile: false });
process.chdir(root);
// What was begun is removed at the exit.
for (const signal of ['SIGINT', 'SIGTERM']) process.once(signal, () => process.exit(1));
try {
  for (const path of await module.makePackage(into)) console.log(path);
} catch (error) {
  console.error(`No package was made. ${error instanceof Error ? error.message : error}`);
  process.exit(1);
}
