/*
 * Runs small scripts in the engine's place as real child processes, to check how the port is read
 * from their output, how a failed start shows, and what reaches the caller line by line.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../test-engine.ts';
import { spawnEngine } from './spawn-engine.ts';

const ANNOUNCEMENT = 'opencode server listening on http://127.0.0.1:';

/** Starts a program that does what the lines say and then waits, unless they end it. */
function start(lines: string, binaryPath?: string) {
  // The script names the running Node by its full path, since its environment holds no PATH, and
  // the idle interval keeps it alive until it is killed or exits.
  const folder = temporaryFolder();
  const path = join(folder, 'engine');
  const wait = '  const pause = () => new Promise((resolve) => setTimeout(resolve, 50));';
  writeFileSync(
    path,
    `#!${process.execPath}\nconst { stdout, stderr } = process;\nsetInterval(() => {}, 1000);\n(async () => {\n${wait}\n${lines}\n})();`,
    { mode: 0o755 },
  );
  const output: string[] = [];
  const engine = spawnEngine({
    binaryPath: binaryPath ?? path,
    env: { GREETING: 'привет' },
    cwd: folder,
    onOutput: (stream, line) => output.push(`${stream}: ${line}`),
  });
  return { engine, output };
}

// The first case would give 43 if the number were taken before its line is complete; the last has
// no line break at all, so the end of the stream must complete it.
test.each([
  ['cut within its number', `stdout.write('${ANNOUNCEMENT}43'); await pause(); stdout.write('21\\n');`],
  ['after much else', `stdout.write('x'.repeat(5000) + ' ${ANNOUNCEMENT}4321\\n');`],
  ['as the last that is written', `stdout.end('${ANNOUNCEMENT}4321');`],
])('reads the port %s', async (_, lines) => {
  const { engine } = start(lines);
  expect(await engine.port(5000)).toBe(4321);
  engine.child.kill('SIGKILL');
  await engine.exited;
  // A port once read stays known after the exit, even with no time left to wait.
  expect(await engine.port(0)).toBe(4321);
});

test('gives up waiting for a port that is not announced', async () => {
  // The announcement goes to stderr, where it must not count.
  const silent = start(`stderr.write('${ANNOUNCEMENT}4321\\n');`).engine;
  await expect(silent.port(300)).rejects.toThrow('Engine did not announce its port in time');
  silent.child.kill('SIGKILL');
  // The exit itself settles this wait, with its own message, well before the five seconds are
  // over.
  await expect(silent.port(5000)).rejects.toThrow('Engine exited before announcing its port');
});

// The second path treats a file, the Node binary, as a folder, which fails differently from a path
// that does not exist.
test.each([
  ['/nowhere/engine', 'ENOENT'],
  [`${process.execPath}/engine`, 'ENOTDIR'],
])('takes an engine that can not be started as ended: %s', async (path, why) => {
  const { engine } = start('', path);
  await expect(engine.port(5000)).rejects.toThrow('Engine exited before announcing its port');
  expect(engine.hasExited()).toBe(true);
  expect(engine.diagnostics()).toContain(why);
});

test('gives the engine its own environment only, and passes on what it says by lines', async () => {
  // The first three bytes of the word end in the middle of its second letter, as each Cyrillic
  // letter takes two in UTF-8, so decoding each piece by itself would garble it.
  const { engine, output } = start(`
    stdout.write(Object.keys(process.env).join() + '\\r\\n  \\n');
    const word = Buffer.from(process.env.GREETING);
    stdout.write(word.subarray(0, 3));
    await pause();
    stdout.write(Buffer.concat([word.subarray(3), Buffer.from('\\n' + 'y'.repeat(70000))]), () => {
      stderr.write('unfinished', () => process.exit());
    });`);
  // At least four, because what follows the cut in the long line may arrive as a further line,
  // depending on how the pipe splits it.
  await expect.poll(() => output.length, { timeout: 5000 }).toBeGreaterThanOrEqual(4);
  // The line of blanks is missing and the carriage return is gone.
  expect(output.slice(0, 2)).toEqual(['stdout: GREETING', 'stdout: привет']);
  expect(output.find((line) => line.includes('yyy'))).toMatch(/^stdout: y{65536}… \[line truncated\]$/);
  expect(output).toContain('stderr: unfinished');
  expect(engine.diagnostics()).toBe('unfinished');
});
