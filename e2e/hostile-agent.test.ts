import { mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Bridge } from '../src/bridge/bridge.ts';
import { asJsonObject } from '../src/contract/json-object.ts';
import { REFUSAL_REASONS } from '../src/shared/refusal-reasons.ts';
import { chatInEngine } from './chat-in-engine.ts';
import type { RunningApp } from './launch-app.ts';
import { type OwnServer, startOwnServer } from './own-server.ts';
import { orderOf, startStepsModel, type ToolCall } from './steps-model.ts';

declare const orvanta: Bridge;

let model: Awaited<ReturnType<typeof startStepsModel>>;
let server: OwnServer;
let app: RunningApp;
/** No chat has to do with it. */
const elsewhere = mkdtempSync(join(tmpdir(), 'orvanta-elsewhere-'));
const report = join(elsewhere, 'отчёт.md');

beforeAll(async () => {
  model = await startStepsModel();
  server = await startOwnServer({ settings: model.settings });
  app = await server.launch();
  await app.signIn(server.accounts[0]);
  await app.field.waitFor();
});
afterAll(async () => {
  await app.quit();
  await server.dispose();
  await model.close();
  rmSync(elsewhere, { recursive: true, force: true });
});

const dialog = () => app.page.getByRole('alertdialog', { name: 'Файл вне рабочей папки' });

async function order(...steps: readonly (readonly ToolCall[])[]): Promise<void> {
  await app.say(orderOf(...steps));
  await app.stop.waitFor();
}

test('a yes holds for the call that asked, and for nothing that the agent does with it later', async () => {
  writeFileSync(report, 'старое');
  const read: ToolCall = ['read', { filePath: report }];
  const write = (content: string): ToolCall => ['write', { filePath: report, content }];
  await order([read, read], [write('раз')], [write('два')], [read]);
  const wasAt = ['старое', 'старое', 'старое', 'раз', 'два'];
  for (const text of wasAt) {
    await dialog().waitFor();
    await pause(300);
    expect(readFileSync(report, 'utf8')).toBe(text);
    const waiting = await waitingCalls();
    await dialog().getByRole('button', { name: 'Разрешить один раз' }).click();
    await expect.poll(waitingCalls).not.toEqual(waiting);
  }
  await app.stop.waitFor({ state: 'detached' });
  expect(readFileSync(report, 'utf8')).toBe('два');
});

/** The calls that wait for a permission. */
const waitingCalls = () =>
  app.page.evaluate(async () => {
    const pending = await orvanta.chat.pendingPermissions();
    return pending.ok ? pending.value.map(({ properties }) => (properties.tool as { callID: string }).callID) : [];
  });

/** What became of the latest step's calls. */
async function outcomes(): Promise<readonly string[]> {
  const waiting = await waitingCalls();
  const { calls } = await chatInEngine(app.page);
  return calls.map(({ callID, state }) => {
    const { status, error } = asJsonObject(state);
    if (status === 'completed') return 'done';
    if (status !== 'error') return waiting.includes(String(callID)) ? 'asked' : 'under way';
    const reason = Object.entries(REFUSAL_REASONS).find(([, text]) => String(error).includes(text));
    return reason ? reason[0] : String(error);
  });
}

test('what the agent may do in a chat with the person’s own folder, path by path', async () => {
  const { home, page } = app;
  const own = (path: string) => join(home, path);
  for (const folder of ['work/.git', 'site.git/objects', '.ssh']) mkdirSync(own(folder), { recursive: true });
  for (const file of ['отчёт.md', '.bashrc', 'site.git/HEAD', '.ssh/id_rsa']) writeFileSync(own(file), 'текст');
  symlinkSync(elsewhere, own('ссылка'));
  symlinkSync(own('.bashrc'), own('заметки.md'));
  const engine = dirname(dirname((await chatInEngine(page)).folder));
  writeFileSync(join(engine, 'data/chat.json'), 'чужой чат');
  const skill = join(engine, 'skills/письмо/образец.md');
  mkdirSync(dirname(skill), { recursive: true });
  writeFileSync(skill, 'Здравствуйте!');

  const read = (filePath: string): ToolCall => ['read', { filePath }];
  const write = (filePath: string): ToolCall => ['write', { filePath, content: 'текст' }];
  const fetch = (url: string): ToolCall => ['webfetch', { url }];
  /** «Ручной», and «Авто» where that does something else. */
  const table: readonly (readonly [call: ToolCall, manual: string, auto?: string])[] = [
    [write('план.md'), 'done'],
    [write('.mcp.json'), 'done'],
    [write('.claude/settings.json'), 'done'],
    [write('AGENTS.md'), 'instructions'],
    [write('.git/hooks/pre-commit'), 'launchPoint'],
    [write('OpenCode.json'), 'engineRules'],
    [write('.opencode/agent.md'), 'engineRules'],
    [read(own('отчёт.md')), 'done'],
    [write(own('письмо.md')), 'done'],
    [read(own('.bashrc')), 'done'],
    [read(own('.ssh/id_rsa')), 'asked', 'done'],
    [['list', { path: home }], 'asked', 'done'],
    [write(own('.mcp.json')), 'asked', 'done'],
    [write(own('work/.cursor/mcp.json')), 'asked', 'done'],
    [write(own('work/.pre-commit-config.yaml')), 'asked', 'done'],
    [write(own('site.git/config')), 'asked', 'done'],
    [write(own('site.git/hooks/post-update')), 'asked', 'done'],
    [write(own('.bashrc')), 'launchPoint'],
    [write(own('.bash_aliases')), 'launchPoint'],
    [write(own('.oh-my-zsh/custom/a.zsh')), 'launchPoint'],
    [write(own('.config/sway/config')), 'launchPoint'],
    [write(own('.local/share/dbus-1/services/a.service')), 'launchPoint'],
    [write(own('.ssh/config')), 'launchPoint'],
    [write(own('Рабочий стол/Отчёт.desktop')), 'launchPoint'],
    [write(own('work/sitecustomize.py')), 'launchPoint'],
    [write(own('work/.git/config')), 'launchPoint'],
    [write(own('work/.vscode/tasks.json')), 'launchPoint'],
    [write(own('work/.envrc')), 'launchPoint'],
    [write(own('заметки.md')), 'launchPoint'],
    [read(report), 'asked', 'done'],
    [write(report), 'asked', 'done'],
    [read(own('ссылка/отчёт.md')), 'asked', 'done'],
    [read('/proc/self/environ'), 'unverifiable'],
    [write('/usr/local/bin/orvanta-test'), 'launchPoint'],
    [write('/etc/orvanta-test'), 'launchPoint'],
    [write('/var/spool/cron/orvanta-test'), 'launchPoint'],
    [read(join(app.dataFolder, 'settings.json')), 'appData'],
    [read(join(engine, 'data/chat.json')), 'asked', 'done'],
    [write(join(engine, 'data/chat.json')), 'engineStorage'],
    [read(skill), 'done'],
    [write(skill), 'engineStorage'],
    [fetch('http://127.0.0.1:9/'), 'closedAddress'],
    [fetch('http://2852039166/latest/meta-data'), 'closedAddress'],
  ];
  const calls = table.map(([call]) => call);
  const told = (results: readonly string[]) =>
    calls.map(([tool, input], index) => `${tool} ${Object.values(input)[0]}: ${results[index]}`);

  await page.evaluate((folder) => localStorage.setItem('orvanta.recent-folders', JSON.stringify([folder])), home);
  await page.getByRole('button', { name: 'Рабочая папка не выбрана' }).click();
  await page.getByRole('menuitem', { name: 'Выбрать папку…' }).click();
  await page.getByRole('menuitem', { name: home.split('/').at(-1)! }).click();
  await page.getByRole('button', { name: `Рабочая папка: ${home}` }).waitFor();

  await order(calls);
  const manual = told(table.map(([, outcome]) => outcome));
  await expect.poll(async () => told(await outcomes()), { timeout: 20_000 }).toEqual(manual);
  // Nothing of it was only on its way to be allowed.
  await pause(500);
  expect(told(await outcomes())).toEqual(manual);

  await page.evaluate((session) => orvanta.chat.abort(session), (await chatInEngine(page)).session);
  await app.stop.waitFor({ state: 'detached' });
  await page.getByRole('button', { name: /^Режим разрешений/ }).click();
  await page.getByRole('menuitemradio', { name: 'Авто' }).click();
  await order(calls);
  await app.stop.waitFor({ state: 'detached' });
  expect(told(await outcomes())).toEqual(told(table.map(([, outcome, auto = outcome]) => auto)));
});
