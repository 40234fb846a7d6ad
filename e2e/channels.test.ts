import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Bridge } from '../src/bridge/bridge.ts';
import { launchApp, type RunningApp } from './launch-app.ts';
import { savedPath } from './program-dialogs.ts';

declare const orvanta: Bridge;

let app: RunningApp;

beforeAll(async () => {
  app = await launchApp();
});

afterAll(() => app.quit());

test('the page can neither add nor replace a method of the bridge', async () => {
  const bridge = await app.page.evaluate(() => {
    const change = (what: object, name: string) => Reflect.set(what, name, () => 'replaced');
    return {
      changed: [change(orvanta, 'chat'), change(orvanta.chat, 'prompt'), change(orvanta.chat, 'more')],
      replaced: Reflect.set(globalThis, 'orvanta', {}),
    };
  });
  expect(bridge).toEqual({ changed: [false, false, false], replaced: false });
});

test('signed out, every request is answered or refused, and none waits for ever', async () => {
  const { page } = app;
  const answers = page.evaluate(async () => {
    // Whatever a method reads of its argument is there, though nothing of it makes sense.
    const argument = { sites: [], ids: [], images: [], options: {}, inputs: [], bounds: null };
    const special: Record<string, unknown> = { existingFolders: [], reorderThreadGroups: [] };
    const unanswered = /^(on|note)[A-Z]|^popup$|^reportTurns$|^record$/;
    const calls = Object.entries(orvanta).flatMap(([group, methods]) =>
      Object.entries(methods as unknown as Record<string, (argument: unknown) => Promise<unknown>>)
        .filter(([name]) => !unanswered.test(name))
        .map(async ([name, method]) => {
          const answer = await method(special[name] ?? argument).catch((error: Error) => `failed: ${error.message}`);
          return [`${group}.${name}`, answer] as const;
        }),
    );
    await orvanta.auth.cancelBrowserSignIn();
    return Object.fromEntries(await Promise.all(calls));
  });
  let done = false;
  void answers.finally(() => {
    done = true;
  });
  // Cancels the dialogs that some of them open.
  while (!done) {
    await page.keyboard.press('Escape');
    await new Promise((resolve) => setTimeout(resolve, 100));
  }
  const all = await answers;
  expect(Object.keys(all).length).toBeGreaterThan(100);
  expect(Object.values(all).filter((answer) => String(answer).includes('Nobody answers'))).toEqual([]);
  expect(all).toMatchObject({
    'files.list': { ok: false, reason: 'unreachable' },
    'chat.engineState': { status: 'idle', reason: 'catalog-unavailable' },
    'chat.createSession': { ok: false, reason: 'Войдите в Orvanta, чтобы продолжить.' },
    'chat.pickFolder': { kind: 'cancelled' },
    'office.goToCell': 'failed: Invalid cell link',
    'browser.thread': null,
    'update.apply': { ok: false, message: 'Обновление недоступно.' },
  });
});

test('a chat is saved under a name that every system accepts, with the same bytes', async () => {
  const { page } = app;
  const markdown = '# Отчёт\r\n\r\nСтрока с 😀\n';
  const saving = page.evaluate(
    (text) => orvanta.chat.saveMarkdown({ title: 'Отчёт: план/факт?', markdown: text }),
    markdown,
  );
  const path = await savedPath(page, saving);
  expect(path).toBe(join(app.home, 'Downloads', 'Отчёт план факт.md'));
  expect(readFileSync(path, 'utf8')).toBe(markdown);
});
