/*
 * Measures what the agent's work in web pages costs, as three ratios of a condition to its
 * absence: a hidden tab, a thinking cursor, a press just after an act. The three share one set of
 * tabs and one practice site, and run in turn because each brings its own page to the front. Early
 * passes go uncounted in each of them. The tabs close before the site that serves them.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { runnerImport } from 'vite';
import { plugins } from '../build/plugins.ts';
import type { WebInput } from '../src/platform/messages/web-view.ts';
import { startSite } from '../stand-ins/site/start-site.ts';
import type { openAgentTabs } from './agent-tabs.ts';
import { type Figure, medianAndSpread } from './figure.ts';
import { scrollFor } from './scroll-page.ts';

/**
 * Kept as a path, since only the type of this module is imported above. Vite's runner loads the
 * code itself, so that the plugins apply to it.
 */
const TABS = fileURLToPath(new URL('./agent-tabs.ts', import.meta.url));
const FIELDS = 10;
const FILLS = 3;
const SCROLLS = 5;
const SCROLL_MS = 1500;
const PRESSES = 30;
const REST_MS = 200;

type AgentTabs = ReturnType<typeof openAgentTabs>;
type Site = Awaited<ReturnType<typeof startSite>>;

/** What the agent's hands and its cursor cost the person who shares the page. */
export async function benchAgentInPages(): Promise<Figure[]> {
  const { module } = await runnerImport<{ openAgentTabs: typeof openAgentTabs }>(TABS, {
    plugins: plugins(),
    logLevel: 'warn',
  });
  const site = await startSite();
  const tabs = module.openAgentTabs(site);
  const figures = [
    { name: 'fill in a hidden tab / in a shown one', ...(await fillUnseen(tabs)) },
    { name: 'frames below a thinking cursor / without', ...(await framesBelowCursor(tabs, site)) },
    { name: 'press after an act of the agent / without', ...(await pressAfterAct(tabs, site)) },
  ];
  await tabs.close();
  await site.close();
  return figures;
}

export async function fillUnseen(tabs: AgentTabs) {
  const chat = `/order?questions=${FIELDS}`;
  await tabs.visit(chat);
  const fill = async (text: string) => {
    // The labels run from "Вопрос 1" to "Вопрос 10", as many as the address asks for, and all
    // fields get the same text.
    const values = Object.fromEntries(Array.from({ length: FIELDS }, (_, index) => [`Вопрос ${index + 1}`, text]));
    const started = performance.now();
    const answer = await tabs.call(chat, 'fill', { values, quiet: true });
    // An answer without the tick throws, so the time of a failed fill can't slip into the ratios.
    if (!answer.includes('✓')) throw new Error(answer);
    return performance.now() - started;
  };
  await fill('раз');
  const ratios: number[] = [];
  // Every fill writes a text that the fields don't hold yet: round 0 puts "Ответ 0" into the shown
  // page, then "Другой 0" into the hidden one.
  for (let round = 0; round < FILLS; round += 1) {
    tabs.show(chat);
    const shown = await fill(`Ответ ${round}`);
    tabs.show(null);
    ratios.push((await fill(`Другой ${round}`)) / shown);
  }
  return medianAndSpread(ratios);
}

export async function framesBelowCursor(tabs: AgentTabs, site: Site) {
  const chat = '/journal';
  const tab = await tabs.visit(chat);
  const drawn = async () => {
    const over = new AbortController();
    // The end of the scrolling aborts the wait for a frame, which might otherwise last until
    // something else moved on the page.
    const scrolled = site.ask(chat, scrollFor, SCROLL_MS).then(() => over.abort());
    let frames = 0;
    for (let last = 0; !over.signal.aborted; frames += 1)
      last = (await tabs.tabs.nextFrame(tab, last, over.signal))?.number ?? last;
    await scrolled;
    return frames;
  };
  const link = tabs.tabs.agent.link(chat, tab);
  const ratios: number[] = [];
  // Round -1 runs in full but isn't recorded. The stop at the head of a round clears the cursor
  // left by the round before, so "alone" is counted without it.
  for (let round = -1; round < SCROLLS; round += 1) {
    await link?.bridge('stop', {});
    await pause(300);
    const alone = await drawn();
    await link?.bridge('spirit.thinking', {});
    await pause(1500);
    const ratio = (await drawn()) / alone;
    if (round >= 0) ratios.push(ratio);
  }
  return medianAndSpread(ratios);
}

export async function pressAfterAct(tabs: AgentTabs, site: Site) {
  const chat = '/bridge';
  const tab = await tabs.visit(chat);
  const press = async () => {
    // Asked before the press and awaited after it: the pause gives the page time to start
    // listening.
    const heard = site.ask(chat, nextPress);
    await pause(REST_MS);
    // Time since the epoch, because the page's own performance.now() counts from another start.
    const given = performance.timeOrigin + performance.now();
    tabs.tabs.input(chat, tab, [pointer('down'), pointer('up')]);
    return (await heard) - given;
  };
  const alone: number[] = [];
  const guarded: number[] = [];
  for (let round = -10; round < PRESSES; round += 1) {
    const before = await press();
    tabs.tabs.turns.started(chat);
    // The act itself is empty, so the press that follows meets only what surrounds an act.
    await tabs.tabs.agent.actOn(chat, tab, async () => {});
    const after = await press();
    if (round < 0) continue;
    alone.push(before);
    guarded.push(after);
  }
  // Each guarded press is divided by the median of the plain ones, not by its neighbour: 6 ms
  // against a median of 4 gives 1.5.
  const usual = medianAndSpread(alone).ratio;
  return medianAndSpread(guarded.map((ms) => ms / usual));
}

const pointer = (type: 'down' | 'up'): WebInput => ({
  ...{ kind: 'pointer', type, x: 5, y: 5, button: 0, buttons: type === 'down' ? 1 : 0, clicks: 1 },
  ...{ alt: false, control: false, meta: false, shift: false },
});

/** Runs in the web page: when it hears the next press. */
function nextPress(): Promise<number> {
  // Capturing hears the press before handlers further down the page, and "once" leaves no listener
  // behind for the next round.
  return new Promise((heard) => {
    const hear = () => heard(performance.timeOrigin + performance.now());
    addEventListener('pointerdown', hear, { capture: true, once: true });
  });
}
