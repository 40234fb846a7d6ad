import { setTimeout as pause } from 'node:timers/promises';
import { afterAll, expect, test } from 'vitest';
import { startBrowserTools } from '../test-browser-tools.ts';

const { site, tabs, allowed, answerDialog, call, textOf, visit, close } = await startBrowserTools();
afterAll(close);
allowed.add(site.origin);

const KEYS = { alt: false, control: false, meta: false, shift: false };
const activeTab = async (chat: string) => (await tabs.thread(chat))?.activeTabId ?? '';

/** A press of the person's own. */
async function press(chat: string, x: number, y: number) {
  const at = { kind: 'pointer', x, y, button: 0, clicks: 1, ...KEYS } as const;
  tabs.input(chat, await activeTab(chat), [
    { ...at, type: 'move', buttons: 0 },
    { ...at, type: 'down', buttons: 1 },
    { ...at, type: 'up', buttons: 0 },
  ]);
}

interface PageGlobals {
  readonly document: {
    readonly title: string;
    readonly body: { insertAdjacentHTML(...of: string[]): void };
    querySelector(selector: string): PageElement | null;
  };
}
interface PageElement {
  readonly value: string;
  scrollIntoView(options: { block: string; behavior: string }): void;
  getBoundingClientRect(): { left: number; top: number; width: number; height: number };
}

async function pressOn(chat: string, path: string, selector: string) {
  const place = await site.ask(
    path,
    (wanted) => {
      const element = (globalThis as unknown as PageGlobals).document.querySelector(wanted);
      element?.scrollIntoView({ block: 'center', behavior: 'instant' });
      const { left, top, width, height } = element!.getBoundingClientRect();
      return [left + width / 2, top + height / 2] as const;
    },
    selector,
  );
  await press(chat, ...place);
}

const fieldValue = (path: string, selector: string) =>
  site.ask(path, (wanted) => (globalThis as unknown as PageGlobals).document.querySelector(wanted)?.value, selector);
/** Puts something at the top of a page. */
const insert = (path: string, html: string) =>
  site.ask(
    path,
    (given) => (globalThis as unknown as PageGlobals).document.body.insertAdjacentHTML('afterbegin', given),
    html,
  );
const sent = (address: string) => site.asked.filter((asked) => asked === `POST ${address}`).length;

const ORDER = {
  ...{ Имя: 'Анна Ветрова', Город: 'Сосновка', 'Дата доставки': '12.05.2027', 'Записка курьеру': 'Позвоните' },
  ...{ 'Присылать новости': 'нет', Пароль: 'x', 'Номер карты': '1' },
};

test('a form is filled in but for its secrets, and the person takes it back or sends it, once', async () => {
  await visit('order', '/order');
  const fill = () => textOf('order', 'fill', { values: ORDER, handoff: 'Отправить заказ' });
  const told = await fill();
  expect(told).toMatch(
    /с · ✓ f1 Имя, f2 Город = Сосновка, f3 Дата доставки, f4 Записка курьеру, f7 Присылать новости о парусах = нет · ⏭ f5 Пароль покупателя: секрет; f6 Номер карты: секрет$/m,
  );
  expect(told).toContain('✓ передано человеку: b1 «Отправить заказ» — ждёт решения');

  await pressOn('order', '/order', '[name="Записка"]');
  tabs.input('order', await activeTab('order'), [{ kind: 'text', text: '!' }]);
  await expect.poll(() => fieldValue('/order', '[name="Записка"]')).toContain('!');
  const state = await tabs.agent.link('order', await activeTab('order'))!.bridge('state', {});
  const { x, y } = state!.plaque!.undo;
  await press('order', x, y);
  expect(await textOf('order', 'watch', { until: 'человек' })).toContain('человек отменил ввод у «Отправить заказ»');
  expect(await fieldValue('/order', '[name="Записка"]')).toContain('!');
  expect(await fieldValue('/order', '[name="Имя"]')).toBe('Гость');
  expect(await fieldValue('/order', '[name="Город"]')).toBe('');

  await fill();
  await pressOn('order', '/order', 'form button');
  const decided = await textOf('order', 'watch', { until: 'человек' });
  expect(decided).toContain('👤 человек нажал «Отправить заказ»');
  expect(decided).toContain('Билет принят');
  expect(sent('/received')).toBe(1);
}, 60_000);

test('what the person has decided is still told after a PDF was read in that tab', async () => {
  await visit('decided', '/order');
  await textOf('decided', 'fill', { values: { Имя: 'Анна' }, handoff: 'Отправить заказ' });
  const before = sent('/received');
  await pressOn('decided', '/order', 'form button');
  await expect.poll(() => sent('/received')).toBe(before + 1);
  await call('decided', 'navigate', { url: `${site.origin}/guide.pdf` }, { consented: [site.origin] });
  expect(await textOf('decided', 'read_text')).toContain('Source: PDF document');
  expect(await textOf('decided', 'look')).toContain('человек нажал «Отправить заказ»');
}, 30_000);

test('a press of the person that leads to a site without consent is told once they have agreed', async () => {
  await visit('handed', '/cabins');
  await insert('/cabins', `<form action="${site.other}/journal"><button>Заплатить</button></form>`);
  await textOf('handed', 'flow', { steps: [{ primitive: 'handoff', target: { text: 'Заплатить' } }] });
  const watch = (consented: readonly string[]) => call('handed', 'watch', { until: 'человек' }, { consented });
  const watched = watch([]);
  await pressOn('handed', '/cabins', 'form button');
  expect(await watched).toMatchObject({ consent: { site: site.other } });
  expect((await watch([site.other])).output).toContain('человек нажал «Заплатить»');
}, 60_000);

test('nobody waits for a button that the person has left with its page', async () => {
  await visit('gone', '/cabins');
  await insert('/cabins', '<form><button>Заплатить</button></form><p><a id="away" href="/order">Другое</a>');
  await textOf('gone', 'flow', { steps: [{ primitive: 'handoff', target: { text: 'Заплатить' } }] });
  const watched = textOf('gone', 'watch', { until: 'человек' });
  await pressOn('gone', '/cabins', '#away');
  expect(await watched).toMatch(/^∅ передачи человеку нет: «Заплатить» больше не ждёт через .* с\n→ Заказ в лавке/m);
}, 60_000);

test('a long form is filled in by several calls', async () => {
  const arrived = site.arrival('/order');
  await tabs.open('long', `${site.origin}/order?questions=8`, {});
  await arrived;
  const numbers = Array.from({ length: 8 }, (_, index) => index + 1);
  const values = Object.fromEntries(numbers.map((number) => [`Вопрос ${number}`, `Ответ ${number}`]));
  const first = await textOf('long', 'fill', { values, maxSec: 0.5 });
  expect(first).toMatch(/^блок 1 .*✓ f8 Вопрос 1.* · осталось [1-7]$/m);
  const more = { values: { Пароль: 'x', Отчество: 'x' }, maxSec: 0.1 };
  expect(await textOf('long', 'fill', more)).toMatch(/^блок 2 .* · ⏭ f5 Пароль.*: секрет; Отчество: нет поля · остал/m);
  const last = await textOf('long', 'fill', { continue: true, maxSec: 60, handoff: 'Отправить заказ' });
  expect(last).toMatch(/^блок 3 .*f15 Вопрос 8\n.*✓ передано человеку: b1 «Отправить заказ»/ms);
  expect(await fieldValue('/order', '[name="Вопрос 8"]')).toBe('Ответ 8');
  expect(await textOf('long', 'fill', { continue: true })).toContain('продолжать нечего');
}, 60_000);

test('what a page would send after the agent has pressed stays, and the answer says why', async () => {
  await visit('messages', '/messenger');
  expect(await textOf('messages', 'go', { text: 'Послать' })).toContain('страница хотела отправить данные');
  expect(sent('/messages')).toBe(0);
  await pressOn('messages', '/messenger', '#send');
  await expect.poll(() => sent('/messages')).toBe(1);

  await visit('messages', '/post');
  const button = `<button type="button" onclick="this.form.submit()">Готово</button>`;
  await insert('/post', `<form method="post" action="/messages">${button}</form>`);
  expect(await textOf('messages', 'go', { text: 'Готово' })).toContain('страница хотела отправить данные');
  expect(sent('/messages')).toBe(1);
}, 30_000);

test.each([
  ['Заказать формой', '#form', 1],
  ['Заказать ссылкой', '#link', 2],
  ['Заказать следом', '#after', 2],
])(
  '«%s» orders from a new window, and so only by the press of the person',
  async (text, button, left) => {
    await visit(text, '/parcel');
    const orders = () => sent('/received') + sent('/messages');
    const before = orders();
    expect(await textOf(text, 'go', { text })).toContain('попроси его нажать самому');
    const { tabs: open } = (await tabs.thread(text))!;
    expect([orders(), open.length]).toEqual([before, left]);
    await tabs.select(text, open[0]!.id);
    await pressOn(text, '/parcel', button);
    await expect.poll(orders).toBe(before + 1);
  },
  30_000,
);

test('a page that asks its person something ends the flow with its words', async () => {
  await visit('dialog', '/dialogs');
  let answer = (_: { accepted: boolean; silence: boolean }) => {};
  answerDialog.mockImplementationOnce(() => new Promise((resolve) => (answer = resolve)));
  const steps = [{ primitive: 'click', target: '#confirm' }];
  expect(await textOf('dialog', 'flow', { steps: [...steps, ...steps] })).toMatch(
    /✓ клик b\d «Спросить»\n⚠ системное окно \(confirm\): «Взять вас на борт\?»/,
  );
  expect(await textOf('dialog', 'go', { ref: 'b1' })).toContain('открыто системное окно');
  answer({ accepted: true, silence: false });
  await expect.poll(() => textOf('dialog', 'look')).toContain('Ответ: true');
}, 30_000);

test('a press that leads to another site ends the flow there, and the person is asked', async () => {
  await visit('away', '/cabins');
  await insert('/cabins', `<a href="${site.other}/journal">Чужой берег</a>`);
  const steps = [
    { primitive: 'click', target: { text: 'Чужой берег' } },
    { primitive: 'scroll', params: { y: 300 } },
  ];
  const { output, consent } = await call('away', 'flow', { steps });
  expect(output).toMatch(/✓ клик l\d+ «Чужой берег»\n---.*\n✗ вкладка ушла на сайт без согласия человека/);
  expect(output).not.toContain('журнал');
  expect(consent).toMatchObject({ site: site.other, retry: false, follow: { tool: 'look' } });
}, 30_000);

test('nothing is done to the page that is still there when another one could not be reached', async () => {
  await visit('lost', '/cabins');
  await insert('/cabins', `<button onclick="document.title = 'Нажато'">Удалить</button>`);
  const nowhere = 'http://nowhere.invalid';
  const steps = [{ nav: nowhere }, { primitive: 'click', target: { text: 'Удалить' } }];
  const { output } = await call('lost', 'flow', { steps }, { consented: [nowhere] });
  expect(output).toMatch(/^✗ страница не загрузилась \(ERR_NAME_NOT_RESOLVED\)$/m);
  expect(output).not.toContain('✓');
  expect(await site.ask('/cabins', () => (globalThis as unknown as PageGlobals).document.title)).toBe('Каюты');
}, 60_000);

test('nobody is asked about a site that could not be reached', async () => {
  await visit('dead', '/cabins');
  await insert('/cabins', '<a href="http://nowhere.invalid/">Никуда</a>');
  const { output, consent } = await call('dead', 'go', { text: 'Никуда' });
  expect(consent).toBeUndefined();
  expect(output).toMatch(/^✗ страница не загрузилась \(ERR_NAME_NOT_RESOLVED\)$/m);
}, 60_000);

test('an element is awaited on the next page, too', async () => {
  await visit('next', '/cabins');
  await insert('/cabins', `<button onclick="setTimeout(() => { location.href = '/order' }, 900)">Дальше</button>`);
  const steps = [{ primitive: 'click', target: { text: 'Дальше' } }, { waitFor: '[name="Имя"]' }];
  expect(await textOf('next', 'flow', { steps })).toMatch(/^✓ дождался \[name="Имя"\]\n→ Заказ в лавке · /m);
}, 60_000);

test('fields that take no value count to the time of a call as well', async () => {
  await visit('stubborn', '/cabins');
  const names = ['Раз', 'Два', 'Три'];
  await insert('/cabins', names.map((name) => `<p><label>${name} <input oninput="this.value = ''"></label>`).join(''));
  const values = Object.fromEntries(names.map((name) => [name, 'слово']));
  expect(await textOf('stubborn', 'fill', { values, maxSec: 0.1 })).toMatch(/f1 Раз: не принял .* · осталось 2$/m);
}, 60_000);

const NEXT_PAGE = `history.pushState(0, '', '?2')`;
test.each([
  [
    'notes in the address what was chosen is filled in whole',
    NEXT_PAGE,
    /✓ f1 Раз, f2 Два · ⏭ f3 Пароль: секрет\n/,
    true,
  ],
  [
    'goes with its page is not left to the person as if it were complete',
    `${NEXT_PAGE}; this.form.replaceWith(next.content)`,
    /✓ f1 Раз.*\n✗ страница сменилась — остальные поля \(1\) не заполнял и «Заплатить» не передал\n→ /,
    false,
  ],
  [
    'leads to a page that could not be reached is not filled in behind it',
    `location.href = 'http://nowhere.invalid/'`,
    /✓ f1 Раз · .*\n✗ страница не загрузилась \(ERR_NAME_NOT_RESOLVED\) — остальные поля \(1\) не заполнял и «Заплатить» не передал\n→ /,
    false,
  ],
])(
  'a form that %s',
  async (_, onInput, report, isHandedOver) => {
    await visit('moving', '/cabins');
    const formWith = (attributes: string) => {
      const fields = ['Раз', 'Два', 'Пароль'].map((name) => `<label>${name} <input ${attributes}></label>`);
      return `<form>${fields.join('')}<button>Заплатить</button></form>`;
    };
    await insert('/cabins', `${formWith(`oninput="${onInput}"`)}<template id="next">${formWith('')}</template>`);
    const told = await textOf('moving', 'fill', { values: { Раз: '1', Два: '2', Пароль: 'x' }, handoff: 'Заплатить' });
    expect(told).toMatch(report);
    expect(told.includes('передано человеку')).toBe(isHandedOver);
  },
  60_000,
);

test('a form that notes in the address what was chosen is filled in by number, too, and its button found', async () => {
  await visit('counted', '/cabins');
  const changes = `${NEXT_PAGE}; this.form.help?.remove()`;
  const fields = ['Раз', 'Два'].map((name) => `<label>${name} <input oninput="${changes}"></label>`);
  await insert(
    '/cabins',
    `<form>${fields.join('')}<button type="button" name="help">?</button><button>Заплатить</button></form>`,
  );
  expect(await textOf('counted', 'look')).toContain('[b2 Заплатить]');
  const told = await textOf('counted', 'fill', { values: { f1: '1', f2: '2' }, handoff: 'b2' });
  expect(told).toMatch(/✓ f1 Раз, f2 Два\n→ .*✓ передано человеку: b\d «Заплатить»/s);
}, 60_000);

test('what can not be done is answered with a reason', async () => {
  await visit('wrong', '/cabins');
  const step = (given: object) => textOf('wrong', 'flow', { steps: [given], quiet: true });
  expect(await textOf('wrong', 'go')).toContain('нужен ref, text или back');
  expect(await textOf('wrong', 'go', { back: true })).toContain('назад некуда');
  await textOf('wrong', 'look');
  expect(await textOf('wrong', 'go', { ref: 'l99' })).toContain('✗ клик: номера l99 нет на этой странице');
  expect(await textOf('wrong', 'key', { key: 'Foo' })).toContain('нет клавиши "Foo"');
  expect(await textOf('wrong', 'fill', { values: { f99: 'x', Имя: 'Анна' } })).toContain('f99: такого поля');
  expect(await step({ nav: 'два слова' })).toContain('переход "два слова" — нужен адрес');
  expect(await step({ primitive: 'jump' })).toContain('нет жеста "jump"');
  expect(await step({ primitive: 'key', params: { key: 'Foo' } })).toContain('нет клавиши "Foo"');
  expect(await step({ primitive: 'click', target: '[[' })).toContain('неверный селектор [[');
  expect(await step({ waitFor: '#never', timeout: 0.5 })).toContain('не дождался #never за 0.5 с');
}, 30_000);

/** The person goes on to another page of the site, in the same tab. */
async function goOn(chat: string, path: string) {
  const arrived = site.arrival(path);
  await tabs.open(chat, site.origin + path, { tabId: await activeTab(chat) });
  await arrived;
  await expect.poll(async () => (await tabs.thread(chat))?.tabs.find(({ loading }) => loading)).toBeUndefined();
}

test('an act that names no tab stays out of the one that the person has turned to', async () => {
  await visit('glance', '/order');
  const order = await activeTab('glance');
  await visit('glance', '/passport');
  const passport = await activeTab('glance');
  await tabs.select('glance', order);
  const fill = (args: object = {}, more: object = {}) =>
    textOf('glance', 'fill', { values: { Имя: 'Анна' }, quiet: true, ...args }, more);

  const refused = await fill();
  expect(refused).toMatch(/^✗ активна уже другая вкладка — ничего не сделано\n/);
  expect(refused).toContain(`знаешь ${passport}, а активна ${order}`);
  // Told twice, it knows no more.
  expect(await fill()).toBe(refused);
  expect(await textOf('glance', 'navigate', { url: `${site.origin}/cabins` })).toBe(refused);
  expect(await fieldValue('/order', '[name="Имя"]')).toBe('Гость');

  // What one message asks for, its writer hasn't read yet.
  expect(await textOf('glance', 'look', {}, { message: 'first' })).toContain('Заказ в лавке');
  expect(await fill({}, { message: 'first' })).toBe(refused);
  expect(await fill({}, { conversation: 'subtask' })).toContain(
    `✗ вкладка не названа — ничего не сделано\nАктивна ${order}`,
  );
  expect(await fill({}, { message: 'second' })).toContain('✓ f1 Имя');
  const looks = [order, passport].map((tabId) => textOf('glance', 'look', { tabId }, { message: 'third' }));
  await Promise.all(looks);
  expect(await fill()).toContain('✗ вкладка не названа');
  await textOf('glance', 'tabs');
  await tabs.closeTab('glance', order);
  expect(await fill()).toContain(`✗ вкладка ${order} закрыта — ничего не сделано\nАктивна ${passport}`);
  expect(await fill({ tabId: passport })).not.toContain('✗');
  // An empty one has nothing to lose.
  await tabs.newTab('glance');
  const fresh = await activeTab('glance');
  const address = { url: `${site.origin}/cabins` };
  expect(await textOf('glance', 'navigate', address, { consented: [site.origin] })).toContain(`"tabId":"${fresh}"`);
}, 60_000);

test('a number means nothing on another page than the one that it was read on', async () => {
  await visit('numbers', '/order');
  await textOf('numbers', 'look');
  await goOn('numbers', '/fields');
  const calls = [
    ['fill', { values: { f1: 'Анна' } }],
    ['go', { ref: 'b1' }],
    ['key', { key: 'Delete', ref: 'f1' }],
    [
      'flow',
      {
        steps: [
          { primitive: 'type', target: { text: 'Имя' }, params: { text: 'x' } },
          { primitive: 'click', target: 'b1' },
        ],
      },
    ],
  ] as const;
  for (const [tool, args] of calls) {
    // The outline that comes with each refusal makes it known.
    await goOn('numbers', '/fields');
    const refused = await textOf('numbers', tool, args);
    expect(refused).toMatch(/^✗ (?:номера|\S+: номер) с другой страницы/m);
    expect(refused).toMatch(/\[f1 \w+ «/);
    expect(refused).not.toContain('✓');
  }
  await goOn('numbers', '/fields');
  await textOf('numbers', 'key', { key: 'Escape' });
  expect(await textOf('numbers', 'fill', { values: { f1: 'Анна' } })).toContain('номера с другой страницы');
  expect(await textOf('numbers', 'fill', { values: { f1: 'Анна' } })).toMatch(/✓ f1 /);
}, 60_000);

test('what has come while a page was watched can be pressed by its number', async () => {
  await visit('watched', '/cabins');
  const watched = textOf('watched', 'watch', { until: { text: 'Заплатить' } });
  await pause(500);
  await insert('/cabins', '<button onclick="this.remove()">Заплатить</button>');
  expect(await watched).toContain('+ [b1 Заплатить]');
  expect(await textOf('watched', 'go', { ref: 'b1' })).toContain('✓ клик b1 «Заплатить»');
}, 30_000);

test('a fill that the person has broken off goes on only when that is asked for', async () => {
  await visit('broken', '/order');
  const values = { Имя: 'Анна Сергеевна Ветрова из Сосновки', 'Записка курьеру': 'Позвоните' };
  const typed = textOf('broken', 'fill', { values });
  await expect.poll(() => fieldValue('/order', '[name="Имя"]'), { interval: 20 }).toContain('Анна');
  tabs.input('broken', await activeTab('broken'), [{ kind: 'wheel', x: 50, y: 50, deltaX: 0, deltaY: 50, ...KEYS }]);
  expect(await typed).toContain('The person took over');
  tabs.turns.started('broken');
  expect(await textOf('broken', 'fill', { values: { Имя: 'Олег' } })).toMatch(/✓ f1 Имя$/m);
  expect(await fieldValue('/order', '[name="Имя"]')).toBe('Олег');
  expect(await fieldValue('/order', '[name="Записка"]')).toBe('');
}, 30_000);

test('the person comes first, also in the middle of a word', async () => {
  await visit('shared', '/order');
  const steps = [
    { primitive: 'type', target: { text: 'Имя' }, params: { text: 'Анна Сергеевна Ветрова из Сосновки' } },
  ];
  const typed = textOf('shared', 'flow', { steps });
  await expect.poll(() => fieldValue('/order', '[name="Имя"]'), { interval: 20 }).toContain('Анна');
  tabs.input('shared', await activeTab('shared'), [{ kind: 'wheel', x: 50, y: 50, deltaX: 0, deltaY: 50, ...KEYS }]);
  expect(await typed).toContain('The person took over');
  // Half a word helps nobody: what stood there comes back, and stays.
  await expect.poll(() => fieldValue('/order', '[name="Имя"]')).toBe('Гость');
  await pause(500);
  expect(await fieldValue('/order', '[name="Имя"]')).toBe('Гость');
}, 30_000);
