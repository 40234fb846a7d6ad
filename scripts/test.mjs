// Checks the code while the tests run. What the checks say is told at their end, in one piece.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { programsInstalled } from './setup.mjs';

const windows = process.platform === 'win32';
const checks = spawn('npm', ['run', '-s', 'check'], { stdio: ['ignore', 'pipe', 'pipe'], shell: windows });
/** @type {Buffer[]} */
const said = [];
for (const output of [checks.stdout, checks.stderr]) output.on('data', (piece) => said.push(piece));
const checked = once(checks, 'close');

await programsInstalled;
const tests = spawn('vitest', ['run', ...process.argv.slice(2)], { stdio: 'inherit', shell: windows });
const tested = once(tests, 'exit');
const [flaw] = await checked;
if (flaw !== 0) {
  // The tests of code that isn't right yet would only hide it.
  tests.kill('SIGINT');
  await tested;
  process.stdout.write(Buffer.concat(said));
  process.exit(1);
}
const [code] = await tested;
process.exit(code ?? 1);
