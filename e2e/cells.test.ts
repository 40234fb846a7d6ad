import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { hasWalls } from '../stand-ins/box/kernel/test-walls.ts';
import { launchApp, type RunningApp } from './launch-app.ts';
import { type OwnServer, startOwnServer } from './own-server.ts';
import { descendantsOf, isAlive } from './process-tree.ts';

describe.runIf(hasWalls)('A Python cell', () => {
  let server: OwnServer;
  let app: RunningApp;

  beforeAll(async () => {
    server = await startOwnServer({ secure: true });
    app = await server.launch({ env: { NODE_EXTRA_CA_CERTS: server.certificateFile } });
    await app.signIn(server.accounts[0]);
  });

  afterAll(async () => {
    await app.quit();
    await server.dispose();
  });

  /** For those that may take ten minutes the application asks in a way of its own. */
  const runCell = (code: string, within = app) =>
    within.say(`вызови run_python ${JSON.stringify({ title: 'Считаю', code, timeoutSeconds: 600 })}`);
  const answer = (text: string) =>
    app.page.getByRole('article', { name: 'Ассистент' }).last().getByText(text).waitFor();

  test('runs once in the first message of a chat, although the line is cut meanwhile', async () => {
    const cells = () => server.box.requests().filter(({ path }) => path.includes('/kernel/cells'));
    await runCell('import time\nruns = globals().get("runs", 0) + 1\ntime.sleep(5)\nf"runs: {runs}"');
    await expect.poll(() => cells().length).toBeGreaterThan(1);
    const mend = server.box.fail('* /v1/*', 'break');
    await app.page.waitForTimeout(2500);
    mend();
    await answer('runs: 1');
    expect(cells().filter(({ method }) => method === 'POST')).toHaveLength(1);
  });

  test('ends with its server, however that ends', async () => {
    const other = await launchApp();
    await other.signIn();
    await runCell('while True: pass', other);
    const pythons = () => other.processes().filter(({ command }) => command.startsWith('/usr/bin/python3'));
    await expect.poll(pythons, { timeout: 10_000 }).toHaveLength(1);
    const [python] = pythons();
    other.kill('server');
    await expect.poll(() => isAlive(python!)).toBe(false);
    await other.quit();
  });

  test('leaves behind what is still known after its Python was killed', async () => {
    await runCell('x = 41');
    await answer('(no output)');
    const python = descendantsOf(process.pid).findLast(({ command }) => command.startsWith('/usr/bin/python3'));
    process.kill(python!.pid, 'SIGKILL');
    await runCell('x + 1');
    await answer('rebuilt by replaying the successful cells');
    await answer('42');
  });
});
