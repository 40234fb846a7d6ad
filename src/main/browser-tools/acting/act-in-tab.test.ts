/*
 * Runs the browser tools against test sites and checks what the agent is told and what really
 * reaches the server. `call` and `textOf` act as the agent, `pressOn` and `scroll` as the person,
 * and the first argument names the thread, which each test has to itself. Tools, allowed sites,
 * mocks and the counts of received requests are shared by all tests. A test therefore compares a
 * count with the one before, or, where it expects a fixed number, depends on no earlier test
 * having sent anything there.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { afterAll, expect, test } from 'vitest';
import { startBrowserTools } from '../test-browser-tools.ts';

const {
  site,
  tabs,
  allowed,
  answerDialog,
  chooseFiles,
  call,
  textOf,
  visit,
  close,
  pressOn,
  scroll,
  titleOf,
  fieldValue,
  insert,
  sent,
} = await startBrowserTools();
afterAll(close);
// Only the main site is allowed for good; `site.other` stays out, so that tests can see the
// question for consent.
allowed.add(site.origin);

test('what the person has decided is still told after a PDF was read in that tab', async () => {
  await visit('decided', '/order');
  await textOf('decided', 'fill', { values: { Имя: 'Анна' }, handoff: 'Отправить заказ' });
  // Counted after the fill and before the press, so the one request more can only be the person's.
  const before = sent('/received');
  await pressOn('decided', '/order', 'form button');
  // Polled, because the request may arrive after the press has returned.
  await expect.poll(() => sent('/received')).toBe(before + 1);
  await call('decided', 'navigate', { url: `${site.origin}/guide.pdf` }, { consented: [site.origin] });
  expect(await textOf('decided', 'read_text')).toContain('Source: PDF document');
  // The decision was made on the order page; it has to outlast both the move to the PDF and the
  // reading of it.
  expect(await textOf('decided', 'look')).toContain('человек нажал «Отправить заказ»');
}, 30_000);

test('a press of the person that leads to a site without consent is told once they have agreed', async () => {
  await visit('handed', '/cabins');
  await insert('/cabins', `<form action="${site.other}/journal"><button>Заплатить</button></form>`);
  await textOf('handed', 'flow', { steps: [{ primitive: 'handoff', target: { text: 'Заплатить' } }] });
  const watch = (consented: readonly string[]) => call('handed', 'watch', { until: 'человек' }, { consented });
  // Not awaited here: the watch has to be under way when the person presses, and it ends only
  // through that press.
  const watched = watch([]);
  await pressOn('handed', '/cabins', 'form button');
  expect(await watched).toMatchObject({ consent: { site: site.other } });
  // The second watch brings the consent and gets the news that the first one had to hold back.
  expect((await watch([site.other])).output).toContain('человек нажал «Заплатить»');
}, 60_000);

test('nobody waits for a button that the person has left with its page', async () => {
  await visit('gone', '/cabins');
  await insert('/cabins', '<form><button>Заплатить</button></form><p><a id="away" href="/order">Другое</a>');
  await textOf('gone', 'flow', { steps: [{ primitive: 'handoff', target: { text: 'Заплатить' } }] });
  const watched = textOf('gone', 'watch', { until: 'человек' });
  // The person follows the link and leaves the button unpressed, which has to end the watch
  // without a press.
  await pressOn('gone', '/cabins', '#away');
  expect(await watched).toMatch(/^∅ передачи человеку нет: «Заплатить» больше не ждёт через .* с\n→ Заказ в лавке/m);
}, 60_000);

test('what a page would send after the agent has pressed stays, and the answer says why', async () => {
  await visit('messages', '/messenger');
  expect(await textOf('messages', 'go', { text: 'Послать' })).toContain('страница хотела отправить данные');
  // Needs a count of zero, so no test above may send to this path. The person's press below then
  // raises it to one.
  expect(sent('/messages')).toBe(0);
  await pressOn('messages', '/messenger', '#send');
  await expect.poll(() => sent('/messages')).toBe(1);

  await visit('messages', '/post');
  // `form.submit()` called by a script fires no submit event, so this covers a way of sending that
  // a listener for that event would miss.
  const button = `<button type="button" onclick="this.form.submit()">Готово</button>`;
  await insert('/post', `<form method="post" action="/messages">${button}</form>`);
  expect(await textOf('messages', 'go', { text: 'Готово' })).toContain('страница хотела отправить данные');
  // Still the one message from the person's press above.
  expect(sent('/messages')).toBe(1);
}, 30_000);

// Each row has the text of the button, its selector and the number of tabs open after the agent's
// press. The text names the thread as well, which keeps the rows apart.
test.each([
  ['Заказать формой', '#form', 1],
  ['Заказать ссылкой', '#link', 2],
  ['Заказать следом', '#after', 2],
])(
  '«%s» orders from a new window, and so only by the press of the person',
  async (text, button, left) => {
    await visit(text, '/parcel');
    // Both paths are summed up, so an order counts whichever of them it takes.
    const orders = () => sent('/received') + sent('/messages');
    const before = orders();
    expect(await textOf(text, 'go', { text })).toContain('попроси его нажать самому');
    const { tabs: open } = (await tabs.thread(text))!;
    // The agent's press may leave a second tab, but no order.
    expect([orders(), open.length]).toEqual([before, left]);
    // Goes back to the first tab, where the button is, before the person presses it.
    await tabs.select(text, open[0]!.id);
    await pressOn(text, '/parcel', button);
    await expect.poll(orders).toBe(before + 1);
  },
  30_000,
);

test('a page that asks its person something ends the flow with its words', async () => {
  await visit('dialog', '/dialogs');
  // Does nothing until the dialog opens; then the mock puts the promise's `resolve` here, and the
  // dialog stays open until the test answers it.
  let answer = (_: { accepted: boolean; silence: boolean }) => {};
  answerDialog.mockImplementationOnce(() => new Promise((resolve) => (answer = resolve)));
  // Given twice below, so the flow still has a step to do when the dialog opens.
  const steps = [{ primitive: 'click', target: '#confirm' }];
  expect(await textOf('dialog', 'flow', { steps: [...steps, ...steps] })).toMatch(
    /✓ клик b\d «Спросить»\n⚠ системное окно \(confirm\): «Взять вас на борт\?»/,
  );
  // The dialog is still unanswered here, so another press is turned down with that reason.
  expect(await textOf('dialog', 'go', { ref: 'b1' })).toContain('открыто системное окно');
  answer({ accepted: true, silence: false });
  await expect.poll(() => textOf('dialog', 'look')).toContain('Ответ: true');
}, 30_000);

test('the person chooses the file that a page wants, and only once they have pressed', async () => {
  await visit('file', '/cabins');
  await insert(
    '/cabins',
    `<input type="file" id="file" hidden><button id="add" onclick="file.click()">Приложить</button>`,
  );
  expect(await textOf('file', 'go', { text: 'Приложить' })).toContain('страница просит файл: его выбирает человек');
  // The agent's press must not open the choice of files; the same button pressed by the person
  // opens it once.
  expect(chooseFiles).not.toHaveBeenCalled();
  await pressOn('file', '/cabins', '#add');
  await expect.poll(() => chooseFiles.mock.calls.length).toBe(1);
}, 30_000);

test('a press that leads to another site ends the flow there, and the person is asked', async () => {
  await visit('away', '/cabins');
  await insert('/cabins', `<a href="${site.other}/journal">Чужой берег</a>`);
  // The scroll is there to be left undone: the flow has to end at the click that leaves the site.
  const steps = [
    { primitive: 'click', target: { text: 'Чужой берег' } },
    { primitive: 'scroll', params: { y: 300 } },
  ];
  const { output, consent } = await call('away', 'flow', { steps });
  expect(output).toMatch(/✓ клик l\d+ «Чужой берег»\n---.*\n✗ вкладка ушла на сайт без согласия человека/);
  // Nothing of the other site's text may reach the agent before the person has agreed.
  expect(output).not.toContain('журнал');
  // `follow` names the tool to go on with after consent: a look, not the press once more.
  expect(consent).toMatchObject({ site: site.other, retry: false, follow: { tool: 'look' } });
}, 30_000);

test('in a window without a document of its own the person is asked about the site that has written it', async () => {
  await visit('blank', '/cabins');
  await insert(
    '/cabins',
    `<button id="open" onclick="const opened = window.open('${site.other}/journal');
      opened.document.write('<title>Банк</title><button>Войти</button>'); opened.document.close()">Открыть</button>`,
  );
  await pressOn('blank', '/cabins', '#open');
  // The window keeps the address `about:blank`, which names no site, so the question has to name
  // the site whose script wrote the document.
  await expect
    .poll(async () => (await tabs.thread('blank'))?.tabs[1])
    .toMatchObject({ title: 'Банк', url: 'about:blank' });
  await call('blank', 'tabs');
  // Taken away for one call, so that the question appears, and put back at once because the later
  // tests share this set.
  allowed.delete(site.origin);
  const asked = await call('blank', 'go', { text: 'Войти' });
  allowed.add(site.origin);
  expect(asked).toMatchObject({ consent: { site: site.origin } });
});

test('nothing is done to the page that is still there when another one could not be reached', async () => {
  await visit('lost', '/cabins');
  await insert('/cabins', `<button onclick="document.title = 'Нажато'">Удалить</button>`);
  // Names under `.invalid` are reserved and never resolve, so the failure is the same on every
  // machine.
  const nowhere = 'http://nowhere.invalid';
  const steps = [{ nav: nowhere }, { primitive: 'click', target: { text: 'Удалить' } }];
  const { output } = await call('lost', 'flow', { steps }, { consented: [nowhere] });
  expect(output).toMatch(/^✗ страница не загрузилась \(ERR_NAME_NOT_RESOLVED\)$/m);
  expect(output).not.toContain('✓');
  // A click would have changed the title to «Нажато», so the old title proves that the second step
  // never ran.
  expect(await titleOf('/cabins')).toBe('Каюты');
}, 60_000);

test('nobody is asked about a site that could not be reached', async () => {
  await visit('dead', '/cabins');
  await insert('/cabins', '<a href="http://nowhere.invalid/">Никуда</a>');
  const { output, consent } = await call('dead', 'go', { text: 'Никуда' });
  // The agent gets the failure alone: without a page from there, nothing is left to agree to.
  expect(consent).toBeUndefined();
  expect(output).toMatch(/^✗ страница не загрузилась \(ERR_NAME_NOT_RESOLVED\)$/m);
}, 60_000);

test('what a press has brought is told, also where the site takes its time', async () => {
  await visit('brought', '/cabins');
  // The label changes at once, but the result comes only a second after the fetch. The answer has
  // to wait for «Не записано» and not stop at the first change; the line for a changed label may
  // or may not be there.
  const slow = `this.textContent = 'Сохраняю…'; fetch('/plain.txt').then(() => setTimeout(() => {
    this.textContent = 'Сохранить'; said.textContent = 'Не записано' }, 1000))`;
  await insert('/cabins', `<button type="button" onclick="${slow}">Сохранить</button> <p id="said"></p>`);
  expect(await textOf('brought', 'go', { text: 'Сохранить' })).toMatch(
    /✓ клик b1 «Сохранить»\n(?:↺ .*\n)?\+ «Не записано»\n/,
  );
}, 30_000);

test('an element is awaited on the next page, too', async () => {
  await visit('next', '/cabins');
  // The page moves on 900 ms after the click, so the wait begins on a page that lacks the field
  // and has to survive the change of document.
  await insert('/cabins', `<button onclick="setTimeout(() => { location.href = '/order' }, 900)">Дальше</button>`);
  const steps = [{ primitive: 'click', target: { text: 'Дальше' } }, { waitFor: '[name="Имя"]' }];
  expect(await textOf('next', 'flow', { steps })).toMatch(/^✓ дождался \[name="Имя"\]\n→ Заказ в лавке · /m);
}, 60_000);

test('what can not be done is answered with a reason', async () => {
  await visit('wrong', '/cabins');
  // Wraps a single step in a quiet flow, so that the answer is about that step.
  const step = (given: object) => textOf('wrong', 'flow', { steps: [given], quiet: true });
  expect(await textOf('wrong', 'go')).toContain('нужен ref, text или back');
  expect(await textOf('wrong', 'go', { back: true })).toContain('назад некуда');
  // Looking first gives the elements their numbers; `l99` is then plainly not among them.
  await textOf('wrong', 'look');
  expect(await textOf('wrong', 'go', { ref: 'l99' })).toContain('✗ клик: номера l99 нет на этой странице');
  expect(await textOf('wrong', 'key', { key: 'Foo' })).toContain('нет клавиши "Foo"');
  expect(await textOf('wrong', 'fill', { values: { f99: 'x', Имя: 'Анна' } })).toContain('f99: такого поля');
  expect(await step({ nav: 'два слова' })).toContain('переход "два слова" — нужен адрес');
  expect(await step({ primitive: 'jump' })).toContain('нет жеста "jump"');
  expect(await step({ primitive: 'key', params: { key: 'Foo' } })).toContain('нет клавиши "Foo"');
  expect(await step({ primitive: 'click', target: '[[' })).toContain('неверный селектор [[');
  // The time-out is given in seconds, and the answer repeats it as given.
  expect(await step({ waitFor: '#never', timeout: 0.5 })).toContain('не дождался #never за 0.5 с');
}, 30_000);

test('the person comes first, also in the middle of a word', async () => {
  await visit('shared', '/order');
  // Long enough that the typing is still going on when the person scrolls.
  const steps = [
    { primitive: 'type', target: { text: 'Имя' }, params: { text: 'Анна Сергеевна Ветрова из Сосновки' } },
  ];
  const typed = textOf('shared', 'flow', { steps });
  // Looks every 20 ms to catch the field with the first word in it and the rest still to come.
  await expect.poll(() => fieldValue('/order', '[name="Имя"]'), { interval: 20 }).toContain('Анна');
  await scroll('shared');
  expect(await typed).toContain('The person took over');
  // Half a word helps nobody: what stood there comes back, and stays.
  await expect.poll(() => fieldValue('/order', '[name="Имя"]')).toBe('Гость');
  // Leaves time for a late keystroke, which would spoil the value that was put back.
  await pause(500);
  expect(await fieldValue('/order', '[name="Имя"]')).toBe('Гость');
}, 30_000);
