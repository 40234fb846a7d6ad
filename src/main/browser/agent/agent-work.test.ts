/*
 * Plays out what happens between the agent and the person in the tabs of a chat: who sees which
 * tab, whose touch ends which call, what a stop refuses, and which pages stay awake. Each test
 * starts from a chat with one page opened by the person and raises page events or turn events by
 * hand. Timers are advanced by hand too, so the order of raising, advancing and expecting is part
 * of what is tested.
 */
import { expect, test, vi } from 'vitest';
import { createTestBrowser, settled, site } from '../test-browser.ts';

/**
 * The default is shorter than the 1000 ms for which the sign of work lingers and the 1500 ms
 * before a tab is marked as waiting.
 */
const soon = (ms = 400) => vi.advanceTimersByTimeAsync(ms);
/**
 * Work that doesn't finish by itself, so whatever ends the call must have come from outside.
 */
const never = () => new Promise<never>(() => {});

/** A chat in which the person has opened a page, and sees it. */
async function openChat() {
  const browser = createTestBrowser();
  const { tabs } = browser;
  browser.show('chat');
  const { tabs: opened } = await browser.open('chat', 'mine');
  /** The agent's operations take a moment. */
  const done = async <Value>(work: Promise<Value>) => {
    // A rejection that comes while the time advances would otherwise count as unhandled. The
    // caller still gets it from the returned promise.
    work.catch(() => {});
    await soon();
    return work;
  };
  const inFront = async (chat = 'chat') => (await tabs.thread(chat))!.activeTabId;
  const record = async (id: string) => (await tabs.thread('chat'))!.tabs.find((tab) => tab.id === id);
  return { ...browser, agent: tabs.agent, mine: opened[0]!.id, page: browser.pages()[0]!, done, inFront, record };
}

test('the agent opens its tabs behind the person, and six at most', async () => {
  const { agent, mine, done, inFront, open } = await openChat();
  const first = await done(agent.openForAgent('chat', site('a')));
  expect(first).toMatchObject({ settled: true, tab: { url: site('a'), active: true, steered: true, loaded: true } });
  // The person has a page of this chat before them, so the new tab is the agent's active one and
  // not theirs.
  expect(await inFront()).toBe(mine);
  // Nobody sees the other chat.
  const elsewhere = await done(agent.openForAgent('other', null));
  expect(await inFront('other')).toBe(elsewhere.tab.id);

  // Five more make six with the first. The tab in the other chat isn't counted.
  for (let count = 1; count < 6; count += 1) await done(agent.openForAgent('chat', null));
  await expect(agent.openForAgent('chat', null)).rejects.toMatchObject({ agentOnly: true });
  // The limit counts tabs opened by the assistant, so this one still opens.
  await open('chat', 'b');
});

test('a touch of the person ends what the agent does in the tab, and keeps it off until they ask for something', async () => {
  const { agent, tabs, mine, page, done } = await openChat();
  const hold = (preempt?: boolean) => agent.holdTab('chat', mine, never, undefined, preempt);
  // The first hold takes the default and ends at the person's touch. The second has `preempt`
  // false and lasts until the tab is closed at the end of the test.
  const [reading, waiting] = [hold(), hold(false)];
  waiting.catch(() => {});
  await settled();
  page.raise({ kind: 'touched', how: 'wheel' });
  await expect(reading).rejects.toThrow('The person took over the tab');
  // The touch outlasts the call that it ended: later work is refused as well, until `started`
  // makes the tab forget it.
  await expect(hold()).rejects.toThrow('The person took over the tab');
  await expect(done(agent.navigateForAgent('chat', mine, { url: site('a') }))).rejects.toThrow('took over');
  tabs.turns.started('chat');
  expect(await agent.holdTab('chat', mine, async () => 'read')).toBe('read');

  // This touch finds no work that it may end, and five seconds later new work is accepted without
  // a new turn.
  page.raise({ kind: 'touched', how: 'key' });
  await soon(5000);
  expect(await agent.holdTab('chat', mine, async () => 'read')).toBe('read');
  await tabs.closeTab('chat', mine);
  await expect(waiting).rejects.toThrow('The tab was closed');
});

test('the agent acts in no page in which the person is at work, also while a button waits for them there', async () => {
  const { agent, tabs, mine, page, pages, done } = await openChat();
  const act = () => done(agent.actOn('chat', mine, async () => 'acted'));
  // An open handoff lends the page to the person. That alone doesn't refuse an act; the touch
  // below does, and reading goes on even then.
  agent.link('chat', mine)?.handoff.noted({ state: 'open', name: 'Сохранить', n: 0 });
  expect(await act()).toBe('acted');
  page.raise({ kind: 'touched', how: 'key' });
  await expect(act()).rejects.toThrow('The person took over the tab');
  expect(await agent.holdTab('chat', mine, async () => 'read')).toBe('read');
  // The new turn forgets the touch, although the button is still waiting.
  tabs.turns.started('chat');
  expect(await act()).toBe('acted');

  // The button goes with its page.
  page.raise({ kind: 'gone', closed: false });
  await tabs.open('chat', site('a'), { tabId: mine });
  const reading = agent.holdTab('chat', mine, never);
  await settled();
  // With no button open, a touch ends reading again, in contrast to the successful `holdTab`
  // above.
  pages().at(-1)?.raise({ kind: 'touched', how: 'key' });
  await expect(reading).rejects.toThrow('The person took over the tab');
});

test('while a page asks its person something, nobody waits for it', async () => {
  const { agent, browser, mine, page, answer } = await openChat();
  const reading = agent.holdTab('chat', mine, never);
  await settled();
  const dialog = { kind: 'confirm', message: 'Точно?', origin: null } as const;
  // The question ends the running work with an error of its own. Once it is answered the tab is
  // free again, with no new turn needed.
  const answered = browser().options.guard.answerDialog(page, dialog, new AbortController().signal);
  await expect(reading).rejects.toThrow('A dialog of the page waits for the person');
  expect(await answered).toBe(answer.accepted);
  expect(await agent.holdTab('chat', mine, async () => 'read')).toBe('read');
});

test('a stopped turn is refused everything, the next one nothing', async () => {
  const { agent, tabs, mine, done } = await openChat();
  tabs.turns.ended('chat', 'stop');
  // A plain end after the stop must not lift the refusal; the start of the next turn does.
  tabs.turns.ended('chat');
  for (const refused of [
    agent.list('chat'),
    agent.openForAgent('chat', null),
    agent.holdTab('chat', mine, async () => 'read'),
  ])
    await expect(refused).rejects.toThrow('The browser call was stopped');
  // The stop holds for its own chat.
  expect(await agent.list('other')).toEqual([]);
  tabs.turns.started('chat');
  expect(await done(agent.list('chat'))).toHaveLength(1);
  // A signal that was aborted beforehand refuses the call even while the turn may work.
  await expect(agent.list('chat', AbortSignal.abort())).rejects.toThrow('The browser call was stopped');
});

test('in the manual mode the agent moves a tab only before the eyes of the person', async () => {
  const { agent, tabs, mine, opened, inFront, record, show, done } = await openChat();
  tabs.turns.setMode('chat', 'manual');
  const first = await done(agent.openForAgent('chat', site('a')));
  // `openForAgent` leaves the tab behind the person, and the stage then brings it forward at once,
  // because no tab has been seen in this turn yet.
  expect([await inFront(), opened]).toEqual([first.tab.id, ['chat']]);

  // They have left it: it isn't pulled before them again.
  await tabs.select('chat', mine);
  const moving = agent.navigateForAgent('chat', first.tab.id, { url: site('b') });
  // Ten milliseconds are enough: for a tab that the person has left the grace is 0, so the mark
  // appears without the usual delay.
  await soon(10);
  expect([await inFront(), (await record(first.tab.id))?.agentWaits]).toEqual([mine, true]);
  await tabs.select('chat', first.tab.id);
  expect(await done(moving)).toMatchObject({ tab: { url: site('b') } });
  expect((await record(first.tab.id))?.agentWaits).toBe(false);

  // The end of the turn clears which tab was last seen. The next move therefore reveals its tab
  // again and gets the full grace of 1500 ms: no mark after 1400 ms, a mark after 1600 ms.
  tabs.turns.ended('chat');
  show('other');
  const hidden = agent.navigateForAgent('chat', first.tab.id, { url: site('c') });
  await soon(1400);
  expect((await record(first.tab.id))?.agentWaits).toBe(false);
  await soon(200);
  expect((await record(first.tab.id))?.agentWaits).toBe(true);
  // Leaving the manual mode ends the wait, although the tab is still off the screen.
  tabs.turns.setMode('chat', 'auto');
  expect(await done(hidden)).toMatchObject({ tab: { url: site('c') } });

  tabs.turns.setMode('chat', 'manual');
  const unseen = agent.openForAgent('chat', null);
  await soon(10);
  // A closed tab ends the wait on the stage too. `openForAgent` then finds it missing from the
  // chat and throws instead of reporting a tab.
  await tabs.closeTab('chat', (await tabs.thread('chat'))!.tabs.at(-1)!.id);
  await expect(done(unseen)).rejects.toThrow('The tab was closed');
});

test('a tab in which the agent works stays awake until its turn ends', async () => {
  const { agent, tabs, done, open, record, pages } = await openChat();
  const { tab } = await done(agent.openForAgent('chat', site('a')));
  const end = agent.agentAtWork('chat', tab.id);
  expect((await record(tab.id))?.agentWorking).toBe(true);
  expect(pages()[1]).toMatchObject({ view: null, awake: { width: 800, height: 600 } });
  end();
  // Just past the time for which the sign lingers after the last call.
  await soon(1100);
  expect((await record(tab.id))?.agentWorking).toBe(false);
  // The sign is out, but the turn isn't over: the tab stays awake while thirteen others arrive.
  // After the end of the turn a single further tab puts it to sleep.
  await open('chat', ...Array.from({ length: 13 }, (_, index) => index));
  expect((await record(tab.id))?.asleep).toBe(false);
  tabs.turns.ended('chat');
  await open('chat', 'last');
  expect((await record(tab.id))?.asleep).toBe(true);
});

test('acts on a page follow one another, and «Стоп» ends them all', async () => {
  const { agent, tabs, mine } = await openChat();
  const order: string[] = [];
  const act = (name: string, work: () => Promise<unknown>) =>
    agent.actOn('chat', mine, async () => {
      order.push(`${name} begins`);
      await work();
      order.push(`${name} ends`);
    });
  // Both are asked for at once, and `settled` leaves a gap inside each in which they could mix.
  // The order shows that the second waits for the first to end.
  await Promise.all([act('first', () => settled()), act('second', () => settled())]);
  expect(order).toEqual(['first begins', 'first ends', 'second begins', 'second ends']);

  // The third never finishes, so the fourth is still in line when the stop comes, and its work
  // must not begin at all.
  const endless = [act('third', never), act('fourth', never)];
  await settled();
  tabs.turns.ended('chat', 'stop');
  for (const stopped of endless) await expect(stopped).rejects.toThrow('The browser call was stopped');
  expect(order).not.toContain('fourth begins');
});

test('a page that holds what the agent has filled in outlives those that hold nothing', async () => {
  const { agent, tabs, mine, page, open, record } = await openChat();
  page.tools.run = async () => ({ kind: 'ok', value: [] });
  const steps = [{ primitive: 'type', target: '#name', params: { text: 'Анна' } }];
  await agent.link('chat', mine)!.bridge('run', { steps });
  // From here on the turn no longer keeps the page awake; what was filled in does.
  tabs.turns.ended('chat');
  await open('chat', ...Array.from({ length: 13 }, (_, index) => index));
  expect((await record(mine))?.asleep).toBe(false);
  // Once a page arrives as the answer to a sent form, nothing filled in is held any more, and the
  // next new tab may cost this one its place.
  page.raise({ kind: 'arrived', address: site('sent'), withinDocument: false, method: 'POST' });
  await open('chat', 'last');
  expect((await record(mine))?.asleep).toBe(true);
});

test('where the agent has filled in page after page, the person finds their own text after each look at another tab', async () => {
  const { agent, tabs, mine, page, pages, open, record } = await openChat();
  // The key stands for text that the person has typed into their own page.
  page.raise({ kind: 'touched', how: 'key' });
  const { tabs: opened } = await open('chat', ...Array.from({ length: 11 }, (_, index) => index));
  // The tabs besides the person's own, in the order they were opened. Their pages start at index
  // 1, since `pages()[0]` belongs to the person.
  const filled = opened.filter(({ id }) => id !== mine).map(({ id }) => id);
  const steps = [{ primitive: 'type', target: '#name', params: { text: 'Анна' } }];
  for (const [index, id] of filled.entries()) {
    pages()[index + 1]!.tools.run = async () => ({ kind: 'ok', value: [] });
    const end = agent.agentAtWork('chat', id);
    await agent.link('chat', id)!.bridge('run', { steps });
    end();
  }
  await soon(1100);
  // Each round looks at the person's page and then opens one more tab, which puts new pressure on
  // the pages that are awake.
  for (const name of ['a', 'b', 'c']) {
    await tabs.select('chat', mine);
    await open('chat', name);
  }
  const asleep = async () => {
    const records = await Promise.all([mine, ...filled].map(record));
    return records.flatMap((each, index) => (each?.asleep ? index : []));
  };
  // Index 0 is the person's page and 1 the filled page that was opened first, so it is the agent's
  // oldest that gives way.
  expect(await asleep()).toEqual([1]);
  // With a key pressed in the newest tab as well, one more tab costs the second filled page its
  // place, and still not the person's.
  pages().at(-1)!.raise({ kind: 'touched', how: 'key' });
  await open('chat', 'd');
  expect(await asleep()).toEqual([1, 2]);
});

test('whose a tab is, it knows after a restart and passes on to the windows of its page', async () => {
  const { agent, tabs, mine, page, browser, done, dataFolder } = await openChat();
  expect(await agent.list('chat')).toMatchObject([{ personSite: 'mine.example', steered: false }]);
  // A move by the agent marks the tab as steered but leaves the site that the person chose.
  await done(agent.navigateForAgent('chat', mine, { url: site('a') }));
  expect(await agent.list('chat')).toMatchObject([{ personSite: 'mine.example', steered: true, url: site('a') }]);
  page.raise({ kind: 'touched', how: 'press' });
  // The new window takes over the mark from the page that opened it, even though the person has
  // just pressed there.
  browser().openFrom(page, site('popup'));
  expect(await agent.list('chat')).toMatchObject([{}, { steered: true }]);
  await tabs.closeAll();

  // A second browser on the same data folder stands for the restart. The tabs come back without
  // their pages, hence `loaded: false`.
  const next = createTestBrowser({ dataFolder });
  expect(await next.tabs.agent.list('chat')).toMatchObject([
    { personSite: 'mine.example', steered: true, loaded: false },
    { steered: true },
  ]);
  // An address from the person makes the tab theirs again: the site is replaced and the mark is
  // cleared.
  await next.tabs.open('chat', site('b'), { tabId: mine });
  await settled();
  expect(await next.tabs.agent.list('chat')).toMatchObject([{ personSite: 'b.example', steered: false }, {}]);
});

test('a page that came from a form is not sent again, and there is no way back from the first one', async () => {
  const { agent, mine, page, done } = await openChat();
  expect(await agent.navigateForAgent('chat', mine, { move: 'back' })).toBe('no-history');
  page.raise({ kind: 'arrived', address: site('sent'), withinDocument: false, method: 'POST' });
  expect(await agent.navigateForAgent('chat', mine, { move: 'reload' })).toBe('resends-form');
  expect(await agent.navigateForAgent('chat', 'tab-none', { move: 'reload' })).toBeNull();
  // None of the three answers above has loaded anything; the one load is the person's own.
  expect(page.loads).toEqual([site('mine')]);
  // An address may be loaded from a page that came from a form, since that sends nothing again.
  await done(agent.navigateForAgent('chat', mine, { url: site('a') }));
  expect(page.loads).toHaveLength(2);
});

test('a PDF is fetched once more for its text', async () => {
  const { agent, mine, page, webPages } = await openChat();
  page.tools.run = async () => ({ kind: 'pdf' });
  const read = async () => {
    const text = await agent.text('chat', mine);
    return text?.pdf && (text.document.ok ? text.document.value : text.document.reason);
  };
  // The parameter after the content type must not keep the file from counting as a PDF.
  const file = { status: 200, contentType: 'application/pdf; q=1', bytes: new Uint8Array(7) };
  expect(await read()).toContain('it could not be downloaded again');
  webPages.files.set(site('mine'), { ...file, contentType: 'text/html' });
  expect(await read()).toContain('returned another kind of content');
  webPages.files.set(site('mine'), { ...file, status: 410 });
  expect(await read()).toContain('returned HTTP status 410');
  webPages.files.set(site('mine'), { ...file, bytes: null });
  expect(await read()).toBe('Файл слишком большой.');
  webPages.files.set(site('mine'), file);
  expect(await read()).toBe('7 bytes');
  // The file is gone, yet the text still comes: a successful reading is kept for its page, while
  // the failures above were each tried anew.
  webPages.files.clear();
  expect(await read()).toBe('7 bytes');
  // Fetching this address again would not give the same document, so the reason is returned even
  // though a text was read before.
  page.raise({ kind: 'arrived', address: site('sent'), withinDocument: false, method: 'POST' });
  expect(await read()).toContain('by sending a form');
});
