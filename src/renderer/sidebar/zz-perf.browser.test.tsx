/*
 * Measures in a real browser what a list of 500 sessions costs in script, layout and style time,
 * and logs the figures instead of asserting limits. It opens the app over faked answers, then
 * pushes an engine event or scrolls once per frame. Long tasks gather in one shared array that
 * each report empties, so a report shows those since the one before.
 */
import '../theme.css';
import { test } from 'vitest';
import { cdp, page } from 'vitest/browser';
import { main } from '../fake-bridge.ts';
import { openApp } from '../open-app.tsx';
const wait = (ms = 400) => new Promise((r) => setTimeout(r, ms));
test('perf', async () => {
  await page.viewport(1200, 800);
  // Read by `list` at each call, so a later request for the sessions sees the current value; it
  // shifts the time of s250 alone.
  let bump = 0;
  const list = () => Array.from({ length: 500 }, (_, n) => ({
    id: `s${n}`, title: `Чат номер ${n} с обычным названием`, updatedAt: 1e12 - n + (n === 250 ? bump : 0), directory: `/chats/s${n}`, workingDirectory: null,
    resolvedWorkingDirectory: null, projectID: null, parentID: null, legacy: false,
  }));
  const tasks: number[] = [];
  new PerformanceObserver((l) => l.getEntries().forEach((e) => tasks.push(Math.round(e.duration)))).observe({ type: 'longtask', buffered: false });
  const c = cdp() as any;
  await c.send('Performance.enable');
  // The browser reports running totals, with durations in seconds, so a cost is the difference of
  // two snapshots times 1000.
  const metrics = async () => Object.fromEntries((await c.send('Performance.getMetrics')).metrics.map((m: any) => [m.name, m.value]));
  const b0 = await metrics();
  await openApp({ signedIn: true, answers: { chatListSessions: () => ({ ok: true, value: list() }) } });
  await wait(1500);
  console.log('rows', document.querySelectorAll('[data-session-id]').length, 'open long tasks', tasks.splice(0));
  const a0 = await metrics(); console.log('opening', ['ScriptDuration', 'LayoutDuration', 'RecalcStyleDuration'].map((k) => k + ' ' + (((a0[k] - b0[k]) * 1000)).toFixed(0)).join(', '));
  // Calls `each` and waits for the next frame, n times over. The logged durations are milliseconds
  // per frame, and `gaps` holds the time from one frame to the next.
  const frames = async (label: string, each: (i: number) => void, n = 60) => {
    const before = await metrics(); const gaps: number[] = []; let last = performance.now();
    for (let i = 0; i < n; i++) { each(i); await new Promise(requestAnimationFrame); const now = performance.now(); gaps.push(now - last); last = now; }
    const after = await metrics(); console.log(label, ['ScriptDuration', 'LayoutDuration', 'RecalcStyleDuration'].map((k) => k + ' ' + (((after[k] - before[k]) * 1000) / n).toFixed(2)).join(', '));
    gaps.sort((a, b) => a - b);
    console.log(label, 'median', gaps[n >> 1]!.toFixed(1), 'max', gaps.at(-1)!.toFixed(1), 'long', tasks.splice(0));
  };
  const event = (sessionID: string, type: string, properties: object = {}) => main.push('chatEngineEvent', { type, sessionID, directory: null, properties: { sessionID, ...properties } });
  // Does nothing per frame and so gives the baseline for the runs below.
  await frames('idle', () => {});
  await frames('session.updated', () => { bump += 1; event('s250', 'session.updated', { info: { id: 's250' } }); });
  // On odd frames s250 gets 1e12 + 750, newer than s0 at 1e12; on even frames it falls back to its
  // own place.
  await frames('to the top and back', (i) => { bump = i % 2 ? 1000 : 0; event('s250', 'session.updated', { info: { id: 's250' } }); });
  await frames('status flips', (i) => event('s250', 'session.status', { status: { type: i % 2 ? 'idle' : 'busy' } }));
  const nav = document.querySelector('nav[aria-label="Чаты"]')!;
  await frames('scroll', (i) => { nav.scrollTop = i * 250; });
}, 60000);
