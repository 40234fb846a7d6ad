/*
 * Takes screenshots of the app with no, one and sixty sessions, then with the engine restarting
 * and with a list that could not be loaded, each in the light and the dark scheme. Nothing is
 * asserted; the test fails only when a step throws or takes too long. The states of single rows
 * come from engine events pushed through the fake bridge, and fixed waits give the page time to
 * show them.
 */
import '../theme.css';
import { test } from 'vitest';
import { cdp, page } from 'vitest/browser';
import type { LocalSession } from '../../shared/chat-session.ts';
import { main } from '../fake-bridge.ts';
import { openApp } from '../open-app.tsx';

const TITLES = ['Отчёт за май', 'Сравнить договоры поставщиков с прошлогодними и найти расхождения в ценах', 'Письмо клиенту', 'Почему упала выручка в июле?', 'Командировка в Казань'];
/**
 * Titles repeat every five sessions, so s7 has the title of s2; a negative n gives a session
 * without one. `more` is spread last and overrides any member.
 */
const session = (n: number, more: Partial<LocalSession> = {}): LocalSession => ({
  id: `s${n}`, title: n < 0 ? null : TITLES[n % 5]!, updatedAt: 1e12 - n, directory: `/chats/s${n}`, workingDirectory: null,
  resolvedWorkingDirectory: null, projectID: null, parentID: null, legacy: false, ...more,
});
const event = (sessionID: string, type: string, properties: object = {}) =>
  main.push('chatEngineEvent', { type, sessionID, directory: null, properties: { sessionID, ...properties } });
const wait = (ms = 400) => new Promise((r) => setTimeout(r, ms));

async function shot(name: string) {
  for (const scheme of ['light', 'dark']) {
    // The emulated scheme stays in force after the shot, so the page is left dark until the next
    // call sets light again.
    await (cdp() as any).send('Emulation.setEmulatedMedia', { features: [{ name: 'prefers-color-scheme', value: scheme }] });
    await wait(200);
    await page.screenshot({ path: `/work/main/dist/side/${name}-${scheme}.png` });
  }
}

test('look', async () => {
  await page.viewport(820, 640);
  for (const [name, count] of [['empty', 0], ['one', 1], ['sixty', 60]] as const) {
    await openApp({ signedIn: true, answers: { chatListSessions: () => ({ ok: true, value: Array.from({ length: count }, (_, n) => session(n)) }) } });
    await wait(1000);
    // The events below name sessions up to s7, which the shorter lists do not contain.
    if (count === 60) {
      event('s1', 'session.status', { status: { type: 'busy' } });
      event('s2', 'session.status', { status: { type: 'retry' } });
      event('s3', 'session.error', { error: { name: 'ProviderError' } });
      event('s4', 'session.status', { status: { type: 'busy' } });
      // s4 was made busy just before, so this ends a turn that was running.
      event('s4', 'session.idle');
      event('s6', 'permission.asked', { id: 'per_1', permission: 'edit' });
      event('s7', 'question.asked', { id: 'que_1', questions: [{ question: 'Какой?', header: 'Выбор', custom: true }] });
      // After the restart s1, s2, s6 and s7 get their events again, but s3 and s4 do not, so the
      // picture shows what is left of an error and a finished turn.
      main.pushEngine('restarting');
      main.pushEngine('ready');
      event('s1', 'session.status', { status: { type: 'busy' } });
      event('s2', 'session.status', { status: { type: 'retry' } });
      event('s6', 'permission.asked', { id: 'per_1', permission: 'edit' });
      event('s7', 'question.asked', { id: 'que_1', questions: [{ question: 'Какой?', header: 'Выбор', custom: true }] });
      await wait(900);
    }
    await shot(name);
  }
  // The app with sixty sessions is still open here, which is why s1 can be found and focused.
  main.pushEngine('restarting');
  document.querySelector<HTMLElement>('[data-session-id=s1]')!.focus();
  await shot('restarting');
  await openApp({ signedIn: true, answers: { chatListSessions: () => ({ ok: false, reason: 'нет' }) } });
  await wait(900);
  await shot('failed');
}, 60000);
