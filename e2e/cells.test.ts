import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { hasWalls } from '../stand-ins/box/kernel/test-walls.ts';
import type { RunningApp } from './launch-app.ts';
import { type OwnServer, startOwnServer } from './own-server.ts';
import { descendantsOf, isAlive, type RunningProcess } from './process-tree.ts';

const isPython = ({ command }: RunningProcess) => command.startsWith('/usr/bin/python3');

describe.runIf(hasWalls)('A Python cell', () => {
  let server: OwnServer;
  let app: RunningApp;

  beforeAll(async () => {
    server = await startOwnServer({ secure: true, settings: { wordMs: 5 } });
    app = await server.launch({ env: { NODE_EXTRA_CA_CERTS: server.certificateFile } });
    await app.signIn(server.accounts[0]);
  });

  afterAll(async () => {
    await app.quit();
    await server.dispose();
  });

  /** For those that may take ten minutes the application asks in a way of its own. */
  const runCell = (code: string) =>
    app.say(`вызови run_python ${JSON.stringify({ title: 'Считаю', code, timeoutSeconds: 600 })}`);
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
    const data = mkdtempSync(join(tmpdir(), 'orvanta-box-'));
    const box = spawn(process.execPath, ['dist/stand-ins/box.js', '--empty', '--data', data], {
      stdio: ['pipe', 'pipe', 'inherit'],
    });
    const [line] = await once(createInterface({ input: box.stdout }), 'line');
    const { address, accounts } = JSON.parse(line);
    const post = (path: string, body: object, headers: object = {}) =>
      fetch(`${address}${path}`, {
        method: 'POST',
        headers: { 'content-type': 'application/json', ...headers },
        body: JSON.stringify(body),
      });
    const signedIn = await post('/api/auth/sign-in/email', accounts[0]);
    const authorization = `Bearer ${signedIn.headers.get('set-auth-token')}`;
    await post('/v1/threads/ses_1/kernel/cells', { code: 'while True: pass' }, { authorization });
    const python = descendantsOf(box.pid!).find(isPython);
    expect(python).toBeDefined();
    box.kill('SIGKILL');
    await expect.poll(() => isAlive(python!)).toBe(false);
  });

  test('leaves behind what is still known after its Python was killed', async () => {
    await runCell('x = 41');
    await answer('(no output)');
    const python = descendantsOf(process.pid).findLast(isPython);
    process.kill(python!.pid, 'SIGKILL');
    await runCell('x + 1');
    await answer('rebuilt by replaying the successful cells');
    await answer('42');
  });
});
