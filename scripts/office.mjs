// Opens documents as Word, Excel and PowerPoint with Orvanta's add-in would: those named, or copies of the samples.
import { copyFileSync, existsSync, mkdirSync, readdirSync, readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { buildWhatChanged } from './build.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));
const { env } = process;
const named = process.argv.slice(2);

/** What somebody has made of a copy stays. */
function copySamples() {
  const userData = env.ORVANTA_DATA_DIR || env.LOCALAPPDATA || env.XDG_DATA_HOME || join(homedir(), '.local/share');
  const folder = join(userData, env.ORVANTA_DATA_DIR ? 'sample-documents' : 'orvanta-stand-in/documents');
  const samples = join(root, 'stand-ins/drivers/samples');
  mkdirSync(folder, { recursive: true });
  return readdirSync(samples).map((name) => {
    const copy = join(folder, name);
    if (!existsSync(copy)) copyFileSync(join(samples, name), copy);
    return copy;
  });
}

if (!env.ORVANTA_BUILT) await buildWhatChanged();
const { version } = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8'));
const files = named.length > 0 ? named : copySamples();
// npm runs scripts in the project's folder, wherever it was called.
if (env.INIT_CWD) process.chdir(env.INIT_CWD);
process.argv.splice(2, named.length, '--version', version, '--', ...files);
await import(pathToFileURL(join(root, 'dist/stand-ins/office.js')).href);
