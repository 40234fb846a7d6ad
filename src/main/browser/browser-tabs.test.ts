import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { expect, test, vi } from 'vitest';
import type { BrowserThread } from '../../shared/browser-thread.ts';
import { BOUNDS, createTestBrowser, settled, site } from './test-browser.ts';

const shownIn = (thread: BrowserThread | null) => {
  const names = thread?.tabs.map(({ id, url }) => {
    const name = url === '' ? 'empty' : new URL(url).hostname.replace('.example', '');
    return id === thread.activeTabId ? `[${name}]` : name;
  });
  return names?.join(' ');
};

test('tabs close, come back to their places, and the neighbour comes to the front', async () => {
  const { tabs, show, open } = createTestBrowser();
  show('chat');
  const { tabs: opened } = await open('chat', 'a', 'b', 'c');
  expect(shownIn(await tabs.select('chat', opened[1]!.id))).toBe('a [b] c');
  expect(shownIn(await tabs.closeTab('chat', opened[1]!.id))).toBe('a [c]');
  expect(shownIn(await tabs.closeTab('chat', opened[2]!.id))).toBe('[a]');
  expect(shownIn(await tabs.newTab('chat'))).toBe('a [empty]');
  expect(shownIn(await tabs.reopenClosed('chat'))).toBe('a [c] empty');
  expect(shownIn(await tabs.reopenClosed('chat'))).toBe('a [b] c empty');
  expect(shownIn(await tabs.reopenClosed('chat'))).toBe('a [b] c empty');
});

test('a closed tab waits until the chat has room for it', async () => {
  const { tabs, open } = createTestBrowser();
  const { tabs: opened } = await open('chat', 'a', 'b');
  await tabs.closeTab('chat', opened[1]!.id);
  for (let count = 1; count < 100; count += 1) await tabs.newTab('chat');
  const { activeTabId } = (await tabs.thread('chat'))!;
  await expect(tabs.reopenClosed('chat')).rejects.toThrow('limit of tabs');
  await tabs.closeTab('chat', activeTabId!);
  expect(shownIn(await tabs.reopenClosed('chat'))).toContain('[b]');
});

test('after a restart all tabs are there, and only the shown one loads', async () => {
  const first = createTestBrowser();
  const { tabs: opened } = await first.open('chat', 'a', 'b');
  await first.tabs.select('chat', opened[0]!.id);
  await first.open('other', 'c');
  await first.tabs.closeAll();

  const { tabs, show, webPages, pages } = createTestBrowser(first);
  expect(shownIn(await tabs.thread('chat'))).toBe('[a] b');
  expect(shownIn(await tabs.thread('other'))).toBe('[c]');
  expect(pages()).toHaveLength(0);
  show('chat');
  await settled();
  expect(webPages.browsers.flatMap((browser) => browser.pages.map(({ loads, view }) => [loads, view]))).toEqual([
    [[site('a')], BOUNDS],
  ]);
});

test('a sleeping tab goes straight to a new address', async () => {
  const first = createTestBrowser();
  await first.open('chat', 'a', 'b');
  await first.tabs.closeAll();
  const { tabs, show, pages } = createTestBrowser(first);
  const thread = (await tabs.thread('chat'))!;
  show('chat');
  await tabs.open('chat', site('c'), { tabId: thread.tabs[0]!.id });
  expect(pages().map(({ loads }) => loads)).toEqual([[site('b')], [site('c')]]);
});

test('the thirteenth page puts the least used one to sleep, but none in which the person has typed', async () => {
  const { tabs, show, pages, open } = createTestBrowser();
  show('chat');
  await open('chat', 0);
  pages()[0]!.raise({ kind: 'touched', how: 'key' });
  const thread = await open('chat', ...Array.from({ length: 13 }, (_, index) => index + 1));
  expect(thread.tabs.filter(({ asleep }) => asleep).map(({ url }) => url)).toEqual([site(1), site(2)]);
  await tabs.select('chat', thread.tabs[1]!.id);
  await settled();
  const { tabs: now } = (await tabs.thread('chat'))!;
  expect(now.filter(({ asleep }) => asleep).map(({ url }) => url)).toEqual([site(2), site(3)]);
});

test('a page opens one window a click, whose own script brings the opener back', async () => {
  const { tabs, show, browser, pages, lines, open } = createTestBrowser();
  show('chat');
  await open('chat', 'a', 'b');
  const opener = pages()[1]!;
  expect(browser().openFrom(opener, site('popup'))).toBeNull();
  opener.raise({ kind: 'touched', how: 'press' });
  const popup = browser().openFrom(opener, site('popup'))!;
  expect(browser().openFrom(opener, site('popup'))).toBeNull();
  await settled();
  expect(shownIn(await tabs.thread('chat'))).toBe('a b [popup]');
  expect(lines.join()).not.toContain('popup.example');

  await tabs.select('chat', (await tabs.thread('chat'))!.tabs[2]!.id);
  popup.raise({ kind: 'gone', closed: true });
  expect(shownIn(await tabs.thread('chat'))).toBe('a [b]');
});

test('a window doesn’t wear the address that it was asked for: until that answers, its opener writes there', async () => {
  const { tabs, show, browser, pages, file, open } = createTestBrowser();
  show('chat');
  await open('chat', 'a');
  pages()[0]!.raise({ kind: 'opened', page: browser().openPage(), address: site('bank') });
  const { tabs: opened } = (await tabs.thread('chat'))!;
  expect(opened[1]).toMatchObject({ url: 'about:blank' });
  expect(opened[1]).not.toHaveProperty('asked');
  expect((await tabs.agent.list('chat'))[1]).toMatchObject({ siteAddress: site('a'), personSite: null });
  // Opened again, it goes there.
  tabs.saveNow();
  expect(JSON.parse(readFileSync(file(), 'utf8')).threads.chat.tabs[1]).toMatchObject({ url: site('bank') });
});

test('a click is good for one download, also when it begins late, but not out of sight', async () => {
  const { tabs, show, browser, pages, saved, open } = createTestBrowser();
  show('chat');
  const thread = await open('chat', 'a', 'b');
  const [page] = pages();
  const cancelled: string[] = [];
  const download = (name: string) =>
    browser().options.guard.onDownload({
      ...{ page: page!, address: site(name), name, file: Promise.resolve('/file') },
      cancel: () => void cancelled.push(name),
    });
  await tabs.select('chat', thread.tabs[0]!.id);
  page!.raise({ kind: 'touched', how: 'press' });
  await tabs.select('chat', thread.tabs[1]!.id);
  download('hidden');
  vi.advanceTimersByTime(59_000);
  // Whoever comes back reads why there is no file.
  await tabs.select('chat', thread.tabs[0]!.id);
  expect((await tabs.thread('chat'))!.tabs[0]!.blocked).toEqual({ permission: 'download', at: Date.now() });
  download('asked');
  download('second');
  page!.raise({ kind: 'touched', how: 'press' });
  vi.advanceTimersByTime(61_000);
  download('late');
  expect([saved.map(({ name }) => name), cancelled]).toEqual([['asked'], ['hidden', 'second', 'late']]);
  expect((await tabs.thread('chat'))!.tabs[0]!.blocked).toEqual({ permission: 'download', at: Date.now() });
});

test('a page asks the person only while they see it, and can be silenced from its second question on', async () => {
  const { tabs, show, browser, pages, asked, answer, open } = createTestBrowser();
  show('chat');
  await open('chat', 'a');
  const ask = (origin: string | null = null) =>
    browser().options.guard.answerDialog(
      pages()[0]!,
      { kind: 'confirm', message: 'Да?', origin },
      new AbortController().signal,
    );
  const press = () => pages()[0]!.raise({ kind: 'touched', how: 'press' });
  expect(await ask()).toBe(true);
  press();
  expect([await ask('https://one.example'), await ask('https://two.example')]).toEqual([true, true]);
  answer.silence = true;
  // Whoever goes from site to site to ask again is silent, too, until the person does something there.
  expect([await ask(), await ask(), await ask('https://three.example')]).toEqual([true, false, false]);
  press();
  expect([await ask(), await ask('https://three.example')]).toEqual([false, true]);
  await tabs.navigate('chat', (await tabs.thread('chat'))!.activeTabId!, 'reload');
  expect(await ask()).toBe(true);
  press();
  tabs.place(null, null);
  expect(await ask('https://one.example')).toBe(false);
  const again = ['two.example, again', 'a.example, again'];
  expect(asked).toEqual(['a.example', 'one.example', ...again, 'three.example', 'a.example']);
});

test('no account sees the tabs of another, and each finds its own again', async () => {
  const { tabs, show, who, told, webPages, open } = createTestBrowser();
  show('chat');
  await open('chat', 'a');
  who.account = 'boris';
  tabs.personChanged();
  expect(shownIn(await tabs.thread('chat'))).toBe('');
  expect(told.get('chat')).toEqual({ tabs: [], activeTabId: null });
  expect(webPages.browsers.map(({ ended }) => ended)).toEqual([true, false]);
  await tabs.closeAll();
  who.account = 'anna';
  expect(shownIn(await tabs.thread('chat'))).toBe('[a]');
});

test('whoever signs in again finds their pages as they were', async () => {
  const { tabs, who, show, pages, open } = createTestBrowser();
  show('chat');
  const { tabs: opened } = await open('chat', 'a');
  const [page] = pages();
  tabs.agent.agentAtWork('chat', opened[0]!.id)();
  who.account = null;
  tabs.personChanged();
  await settled();
  expect([await tabs.thread('chat'), page!.gone, page!.view]).toEqual([null, false, null]);
  // Without a session the agent doesn't go on.
  tabs.turns.ended('chat');
  who.account = 'anna';
  tabs.personChanged();
  await settled();
  expect(shownIn(await tabs.thread('chat'))).toBe('[a]');
  expect([page!.gone, page!.loads, page!.view, page!.awake]).toEqual([false, [site('a')], BOUNDS, null]);
});

test('tabs that nobody could be given come by themselves when the account is known', async () => {
  const first = createTestBrowser();
  await first.open('chat', 'a');
  await first.tabs.closeAll();
  const { tabs, who, told } = createTestBrowser(first);
  who.account = null;
  expect(await tabs.thread('chat')).toBeNull();
  who.account = 'anna';
  await expect(tabs.newTab('chat')).rejects.toMatchObject({ reason: 'offline' });
  tabs.retryAccount();
  await vi.waitFor(() => expect(shownIn(told.get('chat') ?? null)).toBe('[a]'));
});

test('a lookup that ends after the person has left gives nobody tabs', async () => {
  const { tabs, webPages } = createTestBrowser();
  const opening = tabs.newTab('chat');
  const closing = tabs.closeAll();
  await expect(opening).rejects.toMatchObject({ reason: 'signed-out' });
  await closing;
  await tabs.dispose();
  expect(await tabs.thread('chat')).toBeNull();
  expect(webPages.browsers).toEqual([]);
});

test('an address that has not answered yet outlives its process and the program', async () => {
  const { tabs, show, browser, pages, file, open } = createTestBrowser();
  show('chat');
  const { tabs: opened } = await open('chat', 'a');
  // Before the first document there is nothing that its address could vouch for.
  pages()[0]!.change({ address: '', loading: true });
  expect((await tabs.thread('chat'))!.tabs).toMatchObject([{ url: site('a'), asked: site('a') }]);
  pages()[0]!.change({ address: site('a'), loading: false });
  const asking = await tabs.open('chat', site('slow'), { tabId: opened[0]!.id });
  expect(asking.tabs).toMatchObject([{ url: site('a'), asked: site('slow') }]);
  // Whoever works in the page reads whose it is.
  pages()[0]!.raise({ kind: 'touched', how: 'key' });
  expect((await tabs.thread('chat'))!.tabs[0]).not.toHaveProperty('asked');
  tabs.saveNow();
  expect(JSON.parse(readFileSync(file(), 'utf8')).threads.chat.tabs).toMatchObject([{ url: site('slow'), title: '' }]);
  browser().die();
  expect((await tabs.thread('chat'))!.tabs).toMatchObject([{ url: site('slow'), failure: 'crashed' }]);
});

test('a tab whose link has carried a name and password is shown, and comes back, without them', async () => {
  const first = createTestBrowser();
  await first.open('chat', 'a');
  const address = 'https://guest:pass@word@b.example/office?to=c@d.example';
  first.pages()[0]!.raise({ kind: 'arrived', address, withinDocument: false, method: 'GET' });
  first.pages()[0]!.change({ title: address });
  const url = 'https://b.example/office?to=c@d.example';
  expect(await first.tabs.thread('chat')).toMatchObject({ tabs: [{ url }] });
  await first.tabs.closeAll();
  expect(await createTestBrowser(first).tabs.thread('chat')).toMatchObject({ tabs: [{ url, title: '' }] });
});

test('a page that hangs gives way to the one that was asked for', async () => {
  const { show, open, pages } = createTestBrowser();
  show('chat');
  await open('chat', 1);
  const [hanging] = pages();
  hanging!.raise({ kind: 'hangs', next: site(2) });
  await settled();
  expect(pages()).toHaveLength(1);
  expect(pages()[0]).not.toBe(hanging);
  expect(pages()[0]).toMatchObject({ loads: [site(2)], view: { width: 800, height: 600 } });
});

test('when the process dies, the shown tab says so, and the others load when they are shown', async () => {
  const { tabs, show, browser, pages, open } = createTestBrowser();
  show('chat');
  const { tabs: opened } = await open('chat', 'a', 'b');
  browser().die();
  expect((await tabs.thread('chat'))!.tabs.map(({ failure }) => failure)).toEqual([null, 'crashed']);
  expect(pages()).toHaveLength(0);
  await tabs.navigate('chat', opened[1]!.id, 'reload');
  await settled();
  expect((await tabs.thread('chat'))!.tabs[1]).toMatchObject({ failure: null, asleep: false });
  await tabs.select('chat', opened[0]!.id);
  expect(pages().map(({ loads }) => loads)).toEqual([[site('b')], [site('a')]]);
});

test('a page that failed is told of until another one comes in its place', async () => {
  const { tabs, show, webPages, pages, open } = createTestBrowser();
  show('chat');
  webPages.failures.set(site('a'), 'ERR_TIMED_OUT');
  await open('chat', 'a');
  const failure = async () => (await tabs.thread('chat'))!.tabs[0]!.failure;
  pages()[0]!.raise({ kind: 'leaving', address: site('b') });
  expect(await failure()).toBe('ERR_TIMED_OUT');
  pages()[0]!.load(site('b'));
  await settled();
  expect(await failure()).toBeNull();
});

test('a page that failed is still one when the next address was that of a file', async () => {
  const { tabs, webPages, pages, open } = createTestBrowser();
  webPages.failures.set(site('a'), 'ERR_TIMED_OUT');
  await open('chat', 'a');
  pages()[0]!.change({ loading: true });
  pages()[0]!.raise({ kind: 'leaving', address: site('file') });
  pages()[0]!.change({ loading: false });
  expect(await tabs.agent.list('chat')).toMatchObject([{ url: site('a'), failure: 'ERR_TIMED_OUT' }]);
});

test('signed out of all sites, the tabs are back', async () => {
  const { tabs, show, browser, pages, open } = createTestBrowser();
  show('chat');
  const { tabs: opened } = await open('chat', 'a', 'b');
  const signingOut = tabs.signOutOfSites();
  const meanwhile = tabs.select('chat', opened[0]!.id);
  await signingOut;
  expect(shownIn(await meanwhile)).toBe('[a] b');
  expect([browser().timesForgotten, pages().map(({ loads }) => loads)]).toEqual([1, [[site('a')]]]);
});

test('a certificate is trusted for its own host alone, and another one of that host is not', async () => {
  const { tabs, show, browser, pages, webPages, open } = createTestBrowser();
  show('chat');
  webPages.failures.set(site('a'), 'ERR_CERT_AUTHORITY_INVALID');
  const { tabs: opened } = await open('chat', 'a');
  const trusts = (host: string, fingerprint: string) =>
    browser().options.guard.trustsCertificate(pages()[0]!, {
      ...{ host, fingerprint, error: 'ERR_CERT_AUTHORITY_INVALID', mainFrame: true },
    });
  expect(trusts('a.example', 'AA')).toBe(false);
  webPages.failures.clear();
  await tabs.trustCertificate('chat', opened[0]!.id);
  await settled();
  expect([trusts('a.example', 'AA'), trusts('a.example', 'BB'), trusts('b.example', 'AA')]).toEqual([
    true,
    false,
    false,
  ]);
  expect((await tabs.thread('chat'))!.tabs[0]).toMatchObject({ failure: null, certificateUntrusted: true });
});

test.each([
  ['wiki', 'http://wiki/'],
  ['nobody', site('search')],
])('a typed "%s" leads to %s', async (name, address) => {
  const { tabs, show, webPages, pages } = createTestBrowser();
  show('chat');
  webPages.unknownHosts.add('nobody');
  await tabs.open('chat', `http://${name}/`, { ifUnresolved: site('search') });
  await settled();
  expect(pages().map(({ state }) => state.address)).toEqual([address]);
});

test('the sites of a preset open once; the first of them loads', async () => {
  const { tabs, show, pages } = createTestBrowser();
  show('chat');
  const sites = [site('a'), 'file:///etc/passwd', site('b'), site('a')];
  expect(shownIn(await tabs.openPresetSites('chat', sites))).toBe('[a] b');
  await settled();
  expect(pages()).toHaveLength(1);
  const thread = (await tabs.thread('chat'))!;
  await tabs.closeTab('chat', thread.tabs[0]!.id);
  expect(shownIn(await tabs.openPresetSites('chat', sites))).toBe('b [a]');
});

test('other chats offer the sites that were used last', async () => {
  const { tabs, open } = createTestBrowser();
  await open('chat', 'a', 'b');
  await open('other', 'c', 'd', 'e', 'f', 'e');
  expect((await tabs.recentSites('chat')).map(({ host }) => host)).toEqual(
    ['e', 'f', 'd', 'c'].map((name) => `${name}.example`),
  );
  expect((await tabs.recentSites('other')).map(({ url }) => url)).toEqual([site('b'), site('a')]);
});

test('the disk learns no secret, neither from the address nor from the title', async () => {
  const { tabs, show, pages, lines, file } = createTestBrowser();
  show('chat');
  await tabs.open('chat', 'https://a.example/reset/0123456789abcdef0123?token=x-secret-x', {});
  await settled();
  pages()[0]!.change({ title: 'Reset 0123456789abcdef0123' });
  tabs.saveNow();
  const text = readFileSync(file(), 'utf8');
  expect(JSON.parse(text)).toMatchObject({ threads: { chat: { tabs: [{ url: 'https://a.example/', title: '' }] } } });
  expect(text + lines.join()).not.toMatch(/0123456789abcdef0123|x-secret-x/);
});

test('a page whose title ticks like a clock does not have all chats written each time', async () => {
  const { tabs, pages, file, open } = createTestBrowser();
  const { tabs: opened } = await open('chat', 'a', 'b');
  const keptTitle = () => JSON.parse(readFileSync(file(), 'utf8')).threads.chat.tabs[0]?.title;
  pages()[0]!.change({ title: '00:00' });
  vi.advanceTimersByTime(300);
  expect(keptTitle()).toBe('00:00');
  pages()[0]!.change({ title: '00:01' });
  vi.advanceTimersByTime(20_000);
  expect(keptTitle()).toBe('00:00');
  await tabs.closeTab('chat', opened[1]!.id);
  vi.advanceTimersByTime(300);
  expect(keptTitle()).toBe('00:01');
});

test('a deleted chat leaves the disk, whoever is there', async () => {
  const { tabs, who, file, open } = createTestBrowser();
  await open('chat', 'a');
  await open('other', 'b');
  await tabs.closeAll();
  who.account = null;
  await tabs.closeThread('chat');
  expect(Object.keys(JSON.parse(readFileSync(file(), 'utf8')).threads)).toEqual(['other']);
  who.account = 'anna';
  await tabs.thread('other');
  await tabs.closeThread('other');
  expect(JSON.parse(readFileSync(file(), 'utf8')).threads).toEqual({});
});

test('a list that can not be opened for a moment is joined later, and never written over', async () => {
  const first = createTestBrowser();
  await first.open('chat', 'a');
  await first.tabs.closeAll();
  const { tabs, file, open } = createTestBrowser(first);
  const text = readFileSync(file(), 'utf8');
  rmSync(file());
  mkdirSync(file());
  await open('chat', 'b');
  tabs.saveNow();
  rmSync(file(), { recursive: true });
  writeFileSync(file(), text);
  vi.advanceTimersByTime(5000);
  expect(shownIn(await tabs.thread('chat'))).toBe('a [b]');
  tabs.saveNow();
  expect(JSON.parse(readFileSync(file(), 'utf8')).threads.chat.tabs).toHaveLength(2);
});
