/*
 * Checks in whose hand a page is by asking the guard of a test browser whether a made-up request
 * may leave. Pages raise the events that a person's touch would cause, the agent acts through
 * `tabs.agent`, and both share one chat, which `openShop` prepares with a single page of the
 * person's. The order of the steps carries the meaning, because the last act usually decides, and
 * so does the clock, because a press counts for five seconds only.
 */
import { expect, test, vi } from 'vitest';
import type { FakeWebPage } from '../../../platform/fake/fake-web-pages.ts';
import type { WebRequest } from '../../../platform/web/web-pages.ts';
import { createTestBrowser, settled, site } from '../test-browser.ts';

/**
 * Needs vitest's fake timers. The 6 seconds used below outlast the 5 for which a press counts.
 */
const later = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000);

/** A page that the person has opened and sees, and what happens there. */
async function openShop() {
  const browser = createTestBrowser();
  const { tabs, browser: web, pages } = browser;
  browser.show('chat');
  await browser.open('chat', 'shop');
  const [shop] = pages();
  const all = () => tabs.agent.list('chat');
  // Matches by address and takes the first, so of two tabs at the same address it finds the older
  // one.
  const tabOf = async (page: FakeWebPage) => (await all()).find(({ url }) => url === page.state.address)!;
  return {
    ...browser,
    shop: shop!,
    all,
    tabOf,
    async act(page = shop!) {
      tabs.turns.started('chat');
      // The clock moves before the promise is awaited, as an act that waits for a fake timer would
      // never end otherwise.
      const acting = tabs.agent.actOn('chat', (await tabOf(page)).id, async () => 'acted');
      await later(0.1);
      expect(await acting).toBe('acted');
    },
    async opens(name: string, opener = shop!) {
      const page = web().openFrom(opener, site(name));
      await settled();
      return page;
    },
    // A default stands in only for undefined: `null` stays null and means a request that belongs
    // to no page, such as a worker's.
    async sends(page: FakeWebPage | null = shop!, more: Partial<WebRequest> = {}) {
      const request = { address: site('orders'), method: 'POST', type: 'XHR', mainFrame: false, page, ...more };
      const refusal = web().options.guard.refusalOf(request);
      // `maySend` may wait up to 1000 ms for a window to close before it answers, so 1.1 seconds
      // bring out the answer in either case.
      await later(1.1);
      return (await refusal) === null;
    },
  };
}

test('what the agent opens by its press sends nothing, whatever becomes of it, until the person touches it', async () => {
  const { shop, tabs, act, opens, sends, tabOf } = await openShop();
  await act();
  const order = await opens('order');
  // One press is good for one window. `order` has used it up, so the shop gets null for the
  // second, and `order` gets null because nobody has pressed anything in it.
  expect([await sends(order!), await opens('more'), await opens('more', order!)]).toEqual([false, null, null]);
  await later(6);
  const { id } = await tabOf(order!);
  tabs.agent.link('chat', id);
  const moved = tabs.agent.navigateForAgent('chat', id, { url: site('payment') });
  await later(1);
  await moved;
  expect(await sends(order!)).toBe(false);
  // The window shares its opener's hold, and that outlives the opener: closing the shop frees
  // nothing.
  shop.raise({ kind: 'gone', closed: true });
  expect(await sends(order!)).toBe(false);
  order!.raise({ kind: 'touched', how: 'press' });
  expect(await sends(order!)).toBe(true);
});

// The number picks the page that is touched, 0 for the shop and 1 for its window; the last pair
// says whether the shop and the window may send. A press in the shop frees both, since the
// untouched window still shares its hold. A press in the window gives only the window a hold of
// its own. A scroll within five seconds of the agent's act changes nothing.
test.each([
  ['a press there', 'press', 0, [true, true]],
  ['a press in the window', 'press', 1, [false, true]],
  ['a scroll there right after the agent', 'wheel', 0, [false, false]],
] as const)('of what the agent has set off in a page and its window, %s frees its own', async (_, how, where, free) => {
  const { shop, act, opens, sends } = await openShop();
  await act();
  const order = await opens('order');
  [shop, order!][where]!.raise({ kind: 'touched', how });
  expect([await sends(shop), await sends(order)]).toEqual(free);
});

test('whose press has opened a window decides whether it is the person’s choice and may load a file', async () => {
  const { tabs, shop, act, opens, all, browser, saved } = await openShop();
  const download = (page: FakeWebPage) =>
    browser().options.guard.onDownload({
      ...{ page, address: site('file'), name: page.state.address, file: Promise.resolve('/file') },
      cancel() {},
    });
  await act();
  download((await opens('agents'))!);
  await act();
  shop.raise({ kind: 'link', address: site('agents-behind') });
  await tabs.select('chat', (await all())[0]!.id);
  shop.raise({ kind: 'touched', how: 'press' });
  // The new window may load a file without being touched, because opening by the person's press
  // counts as their asking. The agent's window had no such press, so only this file is saved.
  download((await opens('persons'))!);
  expect((await all()).map(({ personSite }) => personSite)).toEqual(['shop.example', null, null, 'persons.example']);
  expect(saved.map(({ name }) => name)).toEqual([site('persons')]);
});

test('a site of a preset is the person’s own, also if the agent is the first to load it', async () => {
  const { tabs, all } = await openShop();
  await tabs.openPresetSites('chat', [site('a'), site('b')]);
  const moved = tabs.agent.navigateForAgent('chat', (await all())[2]!.id, { move: 'reload' });
  await later(1);
  await moved;
  // Index 2 is `b`, after the shop and `a`. The agent's loading marks the tab as steered, but the
  // site that it was given at its opening stays.
  expect((await all())[2]).toMatchObject({ personSite: 'b.example', steered: true, loaded: true });
});

test('the page behind a window in which the person has signed in goes on for them', async () => {
  const { shop, act, opens, sends } = await openShop();
  await act();
  // Nobody has touched this window, so its closing says nothing about the person and the shop
  // remains the agent's.
  (await opens('advertisement'))!.raise({ kind: 'gone', closed: true });
  expect(await sends(shop)).toBe(false);
  await act();
  const door = await opens('door');
  door!.raise({ kind: 'touched', how: 'key' });
  expect(await sends(shop)).toBe(false);
  // It tells the page first, and closes then.
  const sent = sends(shop);
  // The request has to be waiting already when the window closes. If the window went first, the
  // shop would be the person's at once and the wait would go untested.
  await settled();
  door!.raise({ kind: 'gone', closed: true });
  expect(await sent).toBe(true);
});

test('a form that goes into another window is sent by the page that it comes from', async () => {
  const { shop, act, opens, sends } = await openShop();
  shop.raise({ kind: 'touched', how: 'press' });
  // Opened while the shop was in the person's hand, so it has a hold of its own, which the agent's
  // later act in the shop doesn't touch.
  const payment = await opens('bank');
  await act();
  const form = (name: string) =>
    sends(payment!, { type: 'Document', mainFrame: true, sender: new URL(site(name)).origin });
  expect([await form('shop'), await form('bank')]).toEqual([false, true]);
});

test('a blank window that a page has written sends by the hand that was last there, and stays with what it shows', async () => {
  const { shop, act, sends, browser, all } = await openShop();
  shop.raise({ kind: 'touched', how: 'press' });
  const receipt = browser().openFrom(shop, 'about:blank')!;
  await later(1);
  await act(receipt);
  // It calls itself by its opener's address.
  const form = () => sends(receipt, { type: 'Document', mainFrame: true, sender: site('shop') });
  // The shop is still the person's, so the refusal shows that the blank window itself is judged,
  // not the page whose address it gives.
  expect([await form(), (await all()).length]).toEqual([false, 2]);
  receipt.raise({ kind: 'touched', how: 'press' });
  expect(await form()).toBe(true);
  browser().options.guard.onDownload({
    ...{ page: receipt, address: site('shop'), name: 'receipt.pdf', file: Promise.resolve('/file') },
    cancel() {},
  });
  // Still the shop and the receipt: a download must not take away a window that shows something.
  expect(await all()).toHaveLength(2);
});

test('a form between two pages of a site is of the one at whose address it was, or else of the one used last', async () => {
  const { shop, act, sends, browser } = await openShop();
  shop.raise({ kind: 'touched', how: 'press' });
  const basket = browser().openFrom(shop, `${site('shop')}basket`)!;
  await later(1);
  await act();
  const form = (sender: string) => sends(basket, { type: 'Document', mainFrame: true, sender });
  const { origin } = new URL(site('shop'));
  // The first sender is the shop, where the agent was last; the second is the basket, which is the
  // person's. No page is at the third address, so the shop decides again, as the one used last.
  expect([await form(site('shop')), await form(`${origin}/basket`), await form(`${origin}/gone`)]).toEqual([
    false,
    true,
    false,
  ]);
});

test('going back within a page takes it out of the agent’s hand', async () => {
  const { shop, tabs, act, sends, all } = await openShop();
  await act();
  const arrived = { kind: 'arrived', address: site('shop'), withinDocument: true, method: 'GET' } as const;
  // The same event is raised twice. Here no move of the person's precedes it, so it changes
  // nothing; after their going back it starts a new hold.
  shop.raise(arrived);
  expect(await sends()).toBe(false);
  await tabs.navigate('chat', (await all())[0]!.id, 'back');
  shop.raise(arrived);
  expect(await sends()).toBe(true);
});

test('a worker sends for the page of its site that was used last, wherever it sends to', async () => {
  const { act, open, pages, sends } = await openShop();
  const byWorker = () => sends(null, { sender: new URL(site('shop')).origin });
  await act();
  expect(await byWorker()).toBe(false);
  // Some pages keep to themselves where they are.
  expect(await sends(null, { sender: 'null', address: site('shop') })).toBe(false);
  await open('chat', 'shop');
  expect(await byWorker()).toBe(true);
  await later(1);
  // Both tabs are at the same address, and the act lands in the first, which makes that one the
  // last used.
  await act();
  expect(await byWorker()).toBe(false);
  pages()[1]!.raise({ kind: 'touched', how: 'key' });
  expect(await byWorker()).toBe(true);
});

test('what the person writes is saved through a worker, too, while the agent is at another page of that site', async () => {
  const { act, browser, tabs, sends } = await openShop();
  await tabs.open('chat', `${site('shop')}letter`, {});
  await settled();
  browser().pages[1]!.raise({ kind: 'touched', how: 'key' });
  await act();
  // An exact address outweighs the latest use: the letter may send although the agent has been in
  // the shop since.
  expect([await sends(null, { sender: `${site('shop')}letter` }), await sends(null, { sender: site('shop') })]).toEqual(
    [true, false],
  );
});
