/*
 * Tests the browser tools from end to end: calls are posted to a running route, and real pages of
 * a test site are read through it. One set of tools serves the whole file, so the allowed sites
 * and the collected lines are shared, and each test keeps to chats of its own names to have its
 * own tabs. Most checks read the text that the model would get. Where timing matters, a call is
 * started without await, the page or the person does something meanwhile, and only then is the
 * answer looked at.
 */
import { afterAll, expect, test, vi } from 'vitest';
import { startBrowserTools } from './test-browser-tools.ts';

const { site, tabs, route, allowed, lines, answerDialog, post, call, textOf, visit, close } = await startBrowserTools();
afterAll(close);

/** By the page's own script, which counts as nobody's touch; it happens after the answer. */
const press = (path: string, selector: string) =>
  site.ask(
    path,
    async (wanted) => {
      // This runs inside the page, where the test's variables don't exist, so the selector comes
      // in as an argument.
      const { document, addEventListener } = globalThis as unknown as PageGlobals;
      if (document.readyState !== 'complete') await new Promise((loaded) => addEventListener('load', loaded));
      // The click is put off so that site.ask gets its answer first. A click that opens a confirm
      // dialog holds up the page's script until somebody answers.
      setTimeout(() => document.querySelector(wanted)?.click(), 300);
    },
    selector,
  );

/**
 * Looks at the chat's first tab only. An unknown chat gives undefined, so waiting for false can't
 * succeed by mistake.
 */
const isAtWork = async (chat: string) => (await tabs.thread(chat))?.tabs[0]?.agentWorking;

/**
 * The few browser globals that the page functions touch, typed by hand for the casts from
 * globalThis.
 */
interface PageGlobals {
  readonly document: {
    readonly readyState: string;
    readonly body: { insertAdjacentHTML(place: 'beforeend', html: string): void };
    querySelector(selector: string): { readonly type: string; click(): void } | null;
  };
  addEventListener(event: 'load' | 'scroll', listener: (event: unknown) => void): void;
}

test('a page is told as the person sees it, and an article by its chapters or a question', async () => {
  await visit('guide', '/guide');
  const seen = await textOf('guide', 'look');
  expect(seen).toMatch(/^вкладка tab-\S+ · Лоция залива$/m);
  expect(seen).toContain('Тридцать тысяч знаков о течениях');
  // Text that is in the page but that nobody can see must not be told.
  expect(seen).not.toContain('прозрачными буквами');
  expect(await textOf('guide', 'read_text', { section: 'Туман' })).toContain('— § Туман —');
  expect(await textOf('guide', 'read_text', { goal: 'гудок в тумане' })).toContain('один длинный гудок');
});

test('a PDF is read from any place', async () => {
  await visit('pdf', '/journal');
  await tabs.open('pdf', `${site.origin}/guide.pdf`, {});
  // Polled, because the document may not be readable yet when open returns.
  await expect.poll(() => textOf('pdf', 'read_text', { from: 28_000 })).toContain('characters 28000–');
  expect(await textOf('pdf', 'read_text')).toContain('continue with read_text{from:24000}');
});

test('no tool tells a secret, not even one that its site shows', async () => {
  await visit('till', '/till');
  const shown = await site.ask('/till', () => {
    const { document } = globalThis as unknown as PageGlobals;
    document.querySelector('#eye')?.click();
    return document.querySelector('[name="Пароль"]')?.type;
  });
  // Makes sure that the site really shows the password now; otherwise the checks below would prove
  // little.
  expect(shown).toBe('text');
  const told = await Promise.all([
    ...['look', 'form', 'read_text', 'commands'].map((tool) => textOf('till', tool)),
    ...['код', 'карт', 'парол'].map((text) => textOf('till', 'find', { text })),
  ]);
  // Promise.all keeps the order of the calls, so index 1 is the answer of "form".
  expect(told[1]).toContain('[f2 text «Пароль» =••• 👤 секрет]');
  // The timings go first: their digits might happen to equal one of the numbers searched for
  // below.
  const all = told.join('\n').replace(/⏱ \d+/g, '');
  // Spaces between the digits are allowed for, as a number split over several fields or groups
  // would be told that way.
  expect(all).not.toMatch(/9\s*0\s*6\s*4/);
  expect(all).not.toMatch(/\b(?:morskaya|730415|1111|12\/27|358|481926|5500)\b/);
  expect((await call('till', 'screenshot')).attachments).toMatchObject([
    { mime: 'image/jpeg', filename: 'screenshot.jpg' },
  ]);
});

test('the agent asks about each site that it comes to, and tells nothing of it before', async () => {
  // The address is on the first site but leads to the other one, so one navigation needs two
  // permissions.
  const address = `${site.origin}/redirect?to=${encodeURIComponent(`${site.other}/journal`)}`;
  const asked = await call('sites', 'navigate', { url: address });
  expect(asked.consent).toMatchObject({ site: site.origin, navigation: true, allowed: false, retry: true });
  // Being asked is all that has happened: no tab was opened before the consent.
  expect(await tabs.agent.list('sites')).toEqual([]);

  const arrived = await call('sites', 'navigate', { url: address }, { consented: [site.origin] });
  const { tabId } = JSON.parse(arrived.output);
  // An exact comparison, so that the output holds the tab's id and nothing of the second site.
  // There retry is false, since the tab has arrived already, and a look at it follows instead.
  expect(arrived).toEqual({
    output: JSON.stringify({ tabId }),
    metadata: { browserOutcome: 'done' },
    consent: expect.objectContaining({ site: site.other, retry: false, follow: { tool: 'look', args: { tabId } } }),
  });
  expect(await textOf('sites', 'tabs')).not.toContain('журнал');
  expect(await textOf('sites', 'look')).toContain('has to allow the assistant');

  // Nothing in this file takes the site out again, so it stays allowed for whatever runs later.
  allowed.add(site.other);
  expect(await textOf('sites', 'look')).toContain('Судовой журнал');
  expect((await call('sites', 'navigate', { url: `${site.other}/` })).consent).toMatchObject({ allowed: true });
  expect(await textOf('sites', 'navigate', { url: 'back' })).toContain('no page to go back to');
});

test('the person comes first: their touch, their stop and their answers', async () => {
  await visit('shared', '/dialogs');
  const activeTabId = (await tabs.thread('shared'))?.activeTabId;
  const watched = textOf('shared', 'watch');
  // The touch has to meet a call that is already running, hence the wait before the wheel event.
  await expect.poll(() => isAtWork('shared')).toBe(true);
  const keys = { alt: false, control: false, meta: false, shift: false };
  tabs.input('shared', activeTabId!, [{ kind: 'wheel', x: 50, y: 50, deltaX: 0, deltaY: 50, ...keys }]);
  // The watch ends because of the touch, and its answer names the tab that was taken over.
  expect(await watched).toContain(`The person took over ${activeTabId}`);

  tabs.turns.ended('shared', 'stop');
  expect(await textOf('shared', 'tabs')).toContain('остановлен человеком');
  // A new turn lifts the stop; the calls further down rely on it.
  tabs.turns.started('shared');

  let answer = (_: { accepted: boolean; silence: boolean }) => {};
  // For one dialog only, the answer stays open until the test calls the function that is caught
  // here.
  answerDialog.mockImplementationOnce(() => new Promise((resolve) => (answer = resolve)));
  await press('/dialogs', '#confirm');
  // The clock starts after the dialog is known to be open, so that the limit below measures the
  // look alone.
  await vi.waitFor(() => expect(answerDialog).toHaveBeenCalled(), 10_000);
  const start = performance.now();
  expect(await textOf('shared', 'look')).toContain('открыто системное окно');
  // Sooner than a page that says nothing is given up.
  expect(performance.now() - start).toBeLessThan(10_000);
  // The page's script goes on with this answer, and the page then shows it.
  answer({ accepted: true, silence: false });
  await expect.poll(() => textOf('shared', 'look')).toContain('Ответ: true');
});

test('a board of like cells is one line, and a table is told from any row', async () => {
  await visit('board', '/seats');
  expect(await textOf('board', 'look')).toContain('[t1 сетка 6×8 (41 div) → table{n:"t1"}]');
  await visit('rows', '/timetable');
  // Rows count from 1 and the start is included: from 81 gives rows 81 to 120. The marks start
  // afresh, so row 81 is r1.
  expect(await textOf('rows', 'table', { from: 81 })).toMatch(/строки 81–120 из 120\n.*\n\[r1\] Ч-81 /);
});

// These wait more than they work, each in a chat of its own.
test.concurrent('a page that loads on as it is scrolled is read with what has come, unless the model wants it to stand still', async () => {
  await visit('feed', '/dialogs');
  await site.ask(
    '/dialogs',
    async (more) => {
      const { document, addEventListener } = globalThis as unknown as PageGlobals;
      document.body.insertAdjacentHTML('beforeend', '<hr style="margin-top: 900px"><p class="lazy">Дальше…</p>');
      // Only the first scroll adds something. After that the page has an end, which the last check
      // expects to be reached.
      let loads = 0;
      addEventListener('scroll', () => {
        if (loads++ === 0) document.body.insertAdjacentHTML('beforeend', more);
      });
    },
    '<p style="padding-top: 900px">Сели на мель</p>',
  );
  const goal = 'мель';
  // This has to come before the reading that scrolls, because what that one loads stays in the
  // page.
  expect(await textOf('feed', 'read_text', { goal, more: false })).not.toMatch(/Сели на мель|догружено/);
  expect(await textOf('feed', 'read_text', { goal })).toMatch(
    /^Сели на мель\nдогружено прокруткой: да, \d раз · экранов [\d.]+ · до конца$/m,
  );
}, 40_000);

test.concurrent('waiting ends with what was waited for, or after eight seconds', async () => {
  await visit('cabins', '/cabins');
  // The watch is started before the press, so that it sees the change of address happen.
  const watched = textOf('cabins', 'watch', { until: 'адрес' });
  await press('/cabins', '[href="/cabins/2"]');
  expect(await watched).toMatch(/watch: новая страница через [\d,]+ с\n→ Каюта 2 · /);
  // No window opens here, so this call runs its full eight seconds.
  expect(await textOf('cabins', 'watch', { until: 'окно' })).toContain('∅ за 8 с: окно не случилось');
}, 40_000);

test.concurrent('a page that hangs ends its call once, and its neighbour is read meanwhile', async ({ expect }) => {
  await visit('fog', '/fog');
  const tabId = (await tabs.thread('fog'))?.activeTabId;
  // The endless loop starts from a timer, so that site.ask can return before the page hangs.
  await site.ask('/fog', () => {
    setTimeout(() => {
      for (;;);
    });
  });
  // Both limits count from here: the neighbour is read within 10 seconds while the first call
  // still waits, and that one gives up within 20.
  const start = performance.now();
  const hanging = textOf('fog', 'look', { tabId });
  await visit('fog-neighbour', '/journal');
  expect(await textOf('fog-neighbour', 'look')).toContain('Судовой журнал');
  expect(performance.now() - start).toBeLessThan(10_000);
  expect(await hanging).toContain('страница не ответила');
  expect(performance.now() - start).toBeLessThan(20_000);

  // First idle, then at work: this way the second wait can only mean the new call, not the one
  // before.
  await expect.poll(() => isAtWork('fog')).toBe(false);
  const closed = textOf('fog', 'links', { tabId });
  await expect.poll(() => isAtWork('fog')).toBe(true);
  // The page still hangs, so the call is certainly open when its tab closes. It must then end with
  // a message instead of waiting on.
  await tabs.closeTab('fog', tabId!);
  expect(await closed).toContain(`вкладка ${tabId} закрылась во время вызова`);
}, 40_000);

test('what is no call of a tool is refused, and a chat that has read a page is known', async () => {
  const place = { sessionID: 'new', tool: 'look' };
  const statusOf = async (body: unknown) => (await post(body)).status;
  expect((await fetch(route)).status).toBe(405);
  // One character more than 65,536.
  expect(await statusOf('x'.repeat(65_537))).toBe(413);
  // Most entries spoil a single thing in a body that is otherwise in order, such as an empty
  // session, nine consented sites, or a site with a path where a bare origin is expected.
  const malformed = [
    '[]',
    { ...place, sessionID: '' },
    { ...place, tool: 'type' },
    { ...place, args: [] },
    { ...place, consented: Array(9).fill('https://a.example') },
    { ...place, consented: ['https://a.example/path'] },
  ];
  expect(await Promise.all(malformed.map(statusOf))).toEqual(malformed.map(() => 400));

  // Asks the route itself whether this chat has read a page. It is false while no tab is open and
  // true once the links were told.
  const hasRead = async () => (await post({ sessionID: 'new', tool: 'page_read' })).json();
  expect(await textOf('new', 'look')).toContain('No browser tabs are open in this chat');
  expect(await hasRead()).toEqual({ read: false });
  await visit('new', '/journal');
  expect(await textOf('new', 'look', { tabId: 'x' })).toContain('There is no tab x in this chat');
  await textOf('new', 'links');
  expect(await hasRead()).toEqual({ read: true });
});

test('a call that nobody waits for any more leaves the tab', async () => {
  await visit('left', '/journal');
  const hangUp = new AbortController();
  // The catch is attached at once, so that the aborted request ends as "gone" and not as an
  // unhandled rejection.
  const watched = post({ sessionID: 'left', tool: 'watch' }, hangUp.signal).catch(() => 'gone');
  await expect.poll(() => isAtWork('left')).toBe(true);
  hangUp.abort();
  expect(await watched).toBe('gone');
  // Hanging up must free the tab on the tools' side too, not just end the request here.
  await expect.poll(() => isAtWork('left')).toBe(false);
  expect(lines.filter((line) => /stopped/.test(line))).toEqual([]);
});
