import { afterAll, expect, test } from 'vitest';
import { startBrowserTools } from './test-browser-tools.ts';

const { allowed, site, tabs, textOf, visit, close, activeTab, goOn, fieldValue, insert } = await startBrowserTools();
afterAll(close);
allowed.add(site.origin);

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
  // Changes count from here on, whether the next look begins before or after the button comes.
  expect(await textOf('watched', 'watch', { until: { text: 'Каюты' } })).toContain('видимых изменений нет');
  const watched = textOf('watched', 'watch', { until: { text: 'Заплатить' } });
  await insert('/cabins', '<button onclick="this.remove()">Заплатить</button>');
  expect(await watched).toContain('+ [b1 Заплатить]');
  expect(await textOf('watched', 'go', { ref: 'b1' })).toContain('✓ клик b1 «Заплатить»');
}, 30_000);
