// Checks the code while the tests run. What the checks say is told at their end, in one piece.
import { spawn } from 'node:child_process';
import { once } from 'node:events';

const windows = process.platform === 'win32';
const tests = spawn('vitest', ['run', ...process.argv.slice(2)], { stdio: 'inherit', shell: windows });
const checks = spawn('npm', ['run', '-s', 'check'], { stdio: ['ignore', 'pipe', 'pipe'], shell: windows });
/** @type {Buffer[]} */
const said = [];
for (const output of [checks.stdout, checks.stderr]) output.on('data', (piece) => said.push(piece));

const testsEnd = once(tests, 'exit');
const [flaw] = await once(checks, 'close');
if (flaw !== 0) {
  // The tests of code that isn't right yet would only hide it.
  tests.kill('SIGINT');
  await testsEnd;
  process.stdout.write(Buffer.concat(said));
  process.exit(1);
}
const [code] = await testsEnd;
process.exit(code ?? 1);
