// Serves small pages of our own to try the built-in browser on. It can't open addresses of this computer alone.
import { fileURLToPath } from 'node:url';
import { runnerImport } from 'vite';

const path = fileURLToPath(new URL('../stand-ins/site/start-site.ts', import.meta.url));
/** @type {{ module: { startSite: (options: object) => Promise<Record<'origin' | 'other' | 'secure', string>> } }} */
const { module } = await runnerImport(path, { logLevel: 'warn' });
// Always the same, so that tabs find them again.
const site = await module.startSite({ ports: { plain: 8140, secure: 8143 }, witnessed: false }).catch((error) => {
  if (error.code !== 'EADDRINUSE') throw error;
  console.error(`${error.address}:${error.port} is taken, perhaps by these pages from another terminal.`);
  process.exit(1);
});
console.log(`Pages to try a browser on: ${site.origin}
The same as another site:  ${site.other}
With a certificate that nobody vouches for: ${site.secure}
Whoever shares your network can open them, too. Ctrl+C ends them.`);
