/*
 * Runs real Python cells through the routes of a test box and checks what survives: variables
 * between cells, other chats when one process dies, and the journal when the box closes. The
 * helper `run` starts a cell and polls until it ends. The field `wake` tells how the process came
 * about: null means that it was already there, "replay" that earlier cells were run again, and
 * "fresh" that it began empty. Cells within a test share a chat unless another is named, so their
 * order matters.
 */
import { mkdtempSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { describe, expect, onTestFinished, test, vi } from 'vitest';
import { FILE_LIBRARY_PATH } from '../../../src/contract/files.ts';
import { uploaded } from '../files/test-upload.ts';
import { MIGRATIONS } from '../migrations.ts';
import { type Ask, openTestBox } from '../open-test-box.ts';
import { openBoxDatabase } from '../storage/box-database.ts';
import { testCheckpoint } from '../threads/test-checkpoint.ts';
import { hasWalls } from './test-walls.ts';

const cellsOf = (chat: string) => `/v1/threads/${chat}/kernel/cells`;

/** Runs a cell and waits for its end, as the application does. */
async function run(ask: Ask, code: string, { chat = 'ses_1', timeoutMs = 60_000 } = {}) {
  const started = await ask(`POST ${cellsOf(chat)}`, { code, timeoutMs });
  // A refusal has no cell to wait for, so its body is returned as it came.
  if (started.status !== 202) return started.body;
  return endOf(ask, started.body.cellId, chat);
}

async function endOf(ask: Ask, cellId: string, chat = 'ses_1') {
  for (;;) {
    const { body } = await ask(`GET ${cellsOf(chat)}/${cellId}`);
    // An error body has no status and ends the wait, too, so a cell that has vanished doesn't keep
    // the loop going.
    if (body.status !== 'running') return body;
    await pause(20);
  }
}

// These need the sandbox, so they are skipped where hasWalls is false.
describe.runIf(hasWalls)('Python cells', () => {
  test('keep their variables, show the last expression and go on after a fault', async () => {
    const ask = await (await openTestBox()).signIn('member');
    expect(await run(ask, 'x = 41')).toMatchObject({ status: 'ok', preview: '', seq: 1, wake: { method: 'fresh' } });
    expect(await run(ask, 'print("Привет")\nx + 1')).toMatchObject({ status: 'ok', preview: 'Привет\n42', wake: null });
    const failed = await run(ask, 'def half(n):\n    return n / 0\nhalf(x)');
    expect(failed).toMatchObject({
      status: 'error',
      preview: expect.stringMatching(/^Traceback.*\n.*"<cell 3>", line 3/),
    });
    // A cell has no input to read, so input() meets the end of the file instead of waiting.
    expect(await run(ask, 'input()')).toMatchObject({ status: 'error', preview: expect.stringContaining('EOFError') });
    // Python prints a real NUL here. The output spells it out as \x00, because the database would
    // end the text there.
    expect(await run(ask, 'print("a\\0b")')).toMatchObject({ preview: 'a\\x00b' });
    expect(await run(ask, 'exit()')).toMatchObject({ status: 'ok' });
    // No wake after exit() shows that it ended the cell and not the process.
    expect(await run(ask, 'x')).toMatchObject({ preview: '41', wake: null });
  });

  // Each row holds a name, the code and the status in which the cell must end. All of them cost
  // the chat its process.
  test.each([
    ['killed', 'import os; os.kill(os.getpid(), 9)', 'lost'],
    ['out of memory', 'much = bytearray(8 * 1024**3)', 'oom'],
    ['without an end', 'print("begun")\nwhile True: pass', 'timeout'],
    ['a fork bomb', 'import os, time\nwhile True:\n  try: os.fork()\n  except OSError: time.sleep(0.1)', 'timeout'],
    ['endless output', 'while True: print("x" * 100_000)', 'timeout'],
  ])('a cell that is %s costs nobody their variables', async (_, code, status) => {
    const ask = await (await openTestBox()).signIn('member');
    await run(ask, 'x = 41');
    // A second chat of the same person, whose process must outlive what happens in the first.
    await run(ask, 'y = 1', { chat: 'ses_2' });
    // Only the endless cells get a short limit; the others end by themselves and must not be cut
    // off first.
    const ended = await run(ask, code, { timeoutMs: status === 'timeout' ? 1000 : 60_000 });
    expect(ended.status).toBe(status);
    // The output keeps at most 12,000 characters of the beginning and 4000 of the end, plus a line
    // on what was left out.
    expect(ended.preview.length).toBeLessThan(20_000);
    expect(await run(ask, 'y', { chat: 'ses_2' })).toMatchObject({ preview: '1', wake: null });
    // One cell is replayed, not two: the cell that brought the process down didn't end with "ok"
    // and so isn't kept.
    expect(await run(ask, 'x')).toMatchObject({ preview: '41', wake: { method: 'replay', detail: 'cells: 1' } });
  });

  test('reach neither network nor files, and write nowhere but in their own folder', async () => {
    const { box, signIn } = await openTestBox();
    const ask = await signIn('member');
    // Each attempt gives its result or the name of its exception, so one printed list shows them
    // all.
    const attempts = `
import ctypes, os, socket
def outcome(attempt):
    try:
        return attempt()
    except Exception as error:
        return type(error).__name__
print([
    outcome(lambda: os.listdir(${JSON.stringify(homedir())})),
    outcome(lambda: os.listdir(${JSON.stringify(process.cwd())})),
    outcome(lambda: socket.create_connection(('127.0.0.1', ${box.port}), 1)),
    outcome(lambda: open('/usr/lib/planted', 'w')),
    outcome(lambda: open('/dev/planted', 'w')),
    outcome(lambda: os.setuid(0)),
    outcome(lambda: ctypes.CDLL(None).unshare(0x10000000)),
    outcome(lambda: os.getppid()),
    open('notes.txt', 'w').write('mine'),
    sorted(os.environ),
])`;
    const { preview } = await run(ask, attempts);
    // In the order of the attempts. The connection is refused although the box listens on that
    // port, since the cell has a loopback of its own. unshare reports failure as -1 instead of
    // raising, and 4 is the number of characters written to notes.txt. The list of variables is
    // exact, so one more in the sandbox's environment has to be added here.
    expect(preview).toBe(
      "['FileNotFoundError', 'FileNotFoundError', 'ConnectionRefusedError', 'OSError', 'OSError', 'OSError', -1, 1, 4, " +
        "['HOME', 'LC_CTYPE', 'OPENBLAS_NUM_THREADS', 'PWD', 'TMPDIR']]",
    );
  });

  test('leave neither timers nor processes behind, and can start threads', async () => {
    const ask = await (await openTestBox()).signIn('member');
    // Left running, this timer would send its signal after 0.2 s, and by default that signal ends
    // the process.
    await run(ask, 'import signal, subprocess, time; signal.setitimer(signal.ITIMER_REAL, 0.2)');
    // Each child waits on a pipe that stays open, so 25 processes would remain if nobody ended
    // them.
    await run(
      ask,
      'for _ in range(25): subprocess.Popen(["/usr/bin/python3", "-c", "input()"], stdin=subprocess.PIPE)',
    );
    // Sleeping 0.3 s outlasts the timer of the first cell. The twenty threads then need the room
    // that the children would have taken.
    const pool = 'from multiprocessing.pool import ThreadPool\ntime.sleep(0.3); ThreadPool(20).map(abs, [-1])';
    expect(await run(ask, pool)).toMatchObject({ preview: '[1]', wake: null });
  });

  test('begin afresh where the cells before end each process', async () => {
    const ask = await (await openTestBox()).signIn('member');
    // The cell itself ends with "ok" and is kept, but its timer ends the process 0.3 s later, and
    // does so again after each replay.
    await run(ask, 'import threading, os, time\nx = 41\nthreading.Timer(0.3, os._exit, [1]).start()');
    expect(await run(ask, 'time.sleep(5)')).toMatchObject({ status: 'lost', wake: null });
    // The replay succeeds and starts the timer anew, so this cell is lost like the one before.
    expect(await run(ask, 'time.sleep(5)')).toMatchObject({ status: 'lost', wake: { method: 'replay' } });
    // After that the variables are given up: the process begins empty, and x is gone.
    expect(await run(ask, '"x" in globals()')).toMatchObject({ preview: 'False', wake: { method: 'fresh' } });
  });

  test('run one at a time in a chat, and in as many chats as the organisation allows', async () => {
    const { signIn } = await openTestBox();
    const ask = await signIn('member');
    const { body: long } = await ask(`POST ${cellsOf('ses_1')}`, { code: 'import time; time.sleep(1); "done"' });
    // The wake is written when a cell finishes, so a cell that is still running shows null even in
    // a new process.
    expect(long).toMatchObject({ status: 'running', wake: null });
    expect(await ask(`POST ${cellsOf('ses_1')}`, { code: '1' })).toEqual({
      status: 409,
      body: { error: 'kernel_busy' },
    });
    // The last expression is shown by its repr, hence the inner quotes.
    expect(await endOf(ask, long.cellId)).toMatchObject({ preview: "'done'" });
    await run(ask, '1', { chat: 'ses_2' });
    // Both earlier cells have ended, yet their idle processes still take up the two places.
    expect(await run(ask, '1', { chat: 'ses_3' })).toEqual({ error: 'kernel_quota' });
    const other = await signIn('owner');
    // The same chat id under another person is another owner, so the member's cell isn't found.
    expect((await other(`GET ${cellsOf('ses_1')}/${long.cellId}`)).body).toEqual({ error: 'not_found' });
    // The owner's chat counts its cells from 1 and knows nothing of the member's import. It starts
    // although the member's two processes still hold their places.
    expect(await run(other, 'globals().get("time")')).toMatchObject({ preview: '', seq: 1 });
    // Zero has to count as a limit and not as a value left unset.
    await other('PATCH /v1/admin/data-policy', { cpuSecondsPerDay: 0 });
    expect(await run(ask, '1')).toEqual({ error: 'cpu_quota' });
  });

  test('end after a while without work, and come back with their variables, also at the next box', async () => {
    // Both boxes open this folder, so the second finds the journal of the first.
    const data = mkdtempSync(join(tmpdir(), 'orvanta-box-'));
    // With 200 ms instead of fifteen minutes, idle processes end within the test.
    const first = await openTestBox({ data, settings: { kernelIdleMs: 200 } });
    const ask = await first.signIn('member');
    await run(ask, 'x = 41');
    // There is room for two at a time.
    await run(ask, '1', { chat: 'ses_2' });
    // Refused until one of the two idle processes has ended, so it is asked again and again.
    await expect.poll(() => run(ask, '1', { chat: 'ses_3' })).toMatchObject({ status: 'ok' });
    await expect.poll(() => run(ask, 'x')).toMatchObject({ preview: '41', wake: { method: 'replay' } });
    // Started without waiting, so that the box closes in the middle of the cell.
    const { body: cut } = await ask(`POST ${cellsOf('ses_1')}`, { code: 'import time; time.sleep(60)' });
    await first.box.close();

    const next = await (await openTestBox({ data })).signIn('member');
    // Nobody is left to finish this cell, so the next box has to report it as lost; otherwise
    // endOf would wait forever.
    expect(await endOf(next, cut.cellId)).toMatchObject({ status: 'lost' });
    // Only x = 41 runs again. The lost cell isn't kept, or its sleep of 60 s would be repeated,
    // too.
    expect(await run(next, 'x')).toMatchObject({ preview: '41', wake: { method: 'replay' } });
  });

  test('leave their chat free when the disk has no room for them', async () => {
    const data = mkdtempSync(join(tmpdir(), 'orvanta-box-'));
    const ask = await (await openTestBox({ data })).signIn('member');
    // A second connection to the box's own file, through which the test can change the schema
    // while the box runs.
    const database = openBoxDatabase(join(data, 'box.db'), MIGRATIONS);
    onTestFinished(() => database.close());
    // The trigger makes the journal's insert fail, as a full disk would, before any code has run.
    database.run("CREATE TRIGGER full BEFORE INSERT ON kernel_cells BEGIN SELECT RAISE(ABORT, 'no room'); END");
    expect(await ask(`POST ${cellsOf('ses_1')}`, { code: '1' })).toMatchObject({ status: 500 });
    database.run('DROP TRIGGER full');
    // A chat still marked as busy by the failed start would answer kernel_busy here.
    expect(await run(ask, '1')).toMatchObject({ status: 'ok' });
  });

  test('end with their chat', async () => {
    const ask = await (await openTestBox()).signIn('member');
    // It sleeps far longer than the test needs, so only the removal of the chat can end it.
    const { body: cell } = await ask(`POST ${cellsOf('ses_1')}`, { code: 'import time; time.sleep(60)' });
    await run(ask, '1', { chat: 'ses_2' });
    // A checkpoint with `removed` is how the application tells the box that a chat is deleted.
    await ask(
      'POST /v1/ingest/checkpoint',
      testCheckpoint('ses_1', { thread: { raw: { id: 'ses_1' }, removed: true } }),
    );
    expect((await ask(`GET ${cellsOf('ses_1')}/${cell.cellId}`)).body).toEqual({ error: 'not_found' });
    expect(await run(ask, '1')).toEqual({ error: 'not_found' });
    // The two chats filled both places, so a third gets in only once the deleted chat's process is
    // gone. That takes a moment, hence the polling.
    await expect.poll(() => run(ask, '1', { chat: 'ses_3' })).toMatchObject({ status: 'ok' });
  });

  test('say that the variables are gone when a cell does not run again', async () => {
    const ask = await (await openTestBox()).signIn('member');
    const file = await uploaded(ask, 'a.csv', 'Сумма\n1');
    await ask(`POST ${FILE_LIBRARY_PATH}/${file}/threads/ses_1`, {});
    // Running this cell again needs the file, which the next step takes from the chat.
    await run(ask, 'x = len(orvanta.read("a.csv"))');
    await ask(`DELETE ${FILE_LIBRARY_PATH}/${file}/threads/ses_1`);
    // Ends the process, so that the next cell has to bring the variables back.
    await run(ask, 'import os; os._exit(1)');
    // The replay fails for want of the file, so the process begins empty and x is an unknown name.
    expect(await run(ask, 'x')).toMatchObject({ status: 'error', wake: { method: 'fresh' } });
    // The process lives on after that error, so nothing has to be woken.
    expect(await run(ask, 'y = 1')).toMatchObject({ status: 'ok', wake: null });
  });

  test('read the tables and documents of their own chat', async () => {
    const ask = await (await openTestBox()).signIn('member');
    const link = async (name: string, content: string) =>
      ask(`POST ${FILE_LIBRARY_PATH}/${await uploaded(ask, name, content)}/threads/ses_1`, {});
    // Holds what a plain reader gets wrong: decimal commas, a space within a number, days written
    // day first, codes with leading zeros and a row of totals.
    await link(
      'Продажи.csv',
      'Город;Сумма;День;Код\nМосква;100,5;31.12.2026;007\nТверь;1 200;01.01.2027;008\nИтого;1300,5;;\n',
    );
    await link('Договор.md', '# Предмет\nОбмениваемся договорами.\n\n| Год | Сумма |\n|---|---|\n| 2026 | 5 |');
    // Uploaded but never linked to the chat, so the cells must not see it.
    await uploaded(ask, 'Чужой.csv', 'Город\nМосква');

    // The contract has been read but gives no tables of its own here, so only the sales are
    // listed.
    expect((await run(ask, 'list(orvanta.files().name)')).preview).toBe("['Продажи.csv']");
    const { preview } = await run(ask, 'sales = orvanta.read("продажи.csv")\nsales');
    // Three rows follow the header, but the row of totals is dropped.
    expect(preview).toContain('2 rows × 4 columns');
    expect(preview).toContain('Город object, Сумма float64, День datetime64[ns], Код object');
    // 100.5 + 1200 = 1300.5; with the row of totals left in, the sum would be 2601.
    expect((await run(ask, 'sales["Сумма"].sum(), sales["День"].max().year')).preview).toBe('(1300.5, 2027)');
    expect((await run(ask, 'orvanta.read("Чужой.csv")')).preview).toContain(
      'No file of this chat is named "Чужой.csv"',
    );
    // The search matches by word form: "договор" finds "договорами" and marks it.
    expect((await run(ask, 'orvanta.find("договор")')).preview).toContain('s1/p1: Обмениваемся **договорами**');
    // Cells of a document's table stay text, unlike the typed columns of orvanta.read.
    expect((await run(ask, 'orvanta.document("Договор.md").table("s1/t2")["Сумма"][0]')).preview).toBe("'5'");
    const thread =
      'import threading, time\ndef later():\n  time.sleep(0.1)\n  found.append(len(orvanta.files()))\nfound = []';
    // The thread sleeps past the end of its cell, so its question reaches the server while no cell
    // runs and has to be answered all the same.
    await run(ask, `${thread}\nworker = threading.Thread(target=later)\nworker.start()`);
    expect((await run(ask, 'worker.join(); found')).preview).toBe('[1]');
    expect((await run(ask, 'orvanta.sql("SELECT 1")')).preview).toContain(
      'orvanta.sql is not available on this server',
    );
  });
});

// Stands outside the group above, so it runs on machines without a sandbox as well.
test('say that there is no sandbox when there is none, and nothing runs', async () => {
  const ask = await (await openTestBox()).signIn('member');
  // With this PATH the programs for the sandbox can't be found, so starting Python fails as it
  // would where they aren't installed.
  vi.stubEnv('PATH', '/nowhere');
  onTestFinished(() => void vi.unstubAllEnvs());
  expect(await ask(`POST ${cellsOf('ses_1')}`, { code: '1' })).toEqual({
    status: 503,
    body: { error: 'kernel_unavailable' },
  });
});
