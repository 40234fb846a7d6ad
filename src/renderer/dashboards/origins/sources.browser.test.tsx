/*
 * Renders one list of five differing sources in a browser and checks what a reader sees and can
 * open. The same list goes through three situations: without openers, where everything must be
 * text; with openers, where titles and links act; and with a dataset made of several files, whose
 * parts unfold. The sources are fixed, so the tests differ in the openers and parts they hand to
 * list().
 */
import '../../theme.css';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { ArtifactDatasetParts } from '../../../contract/artifacts.ts';
import type { Source } from '../../../dashboard-spec/spec-fields.ts';
import { type SourceOpeners, SourceOpenersContext } from '../view-services.ts';
import { SourceItem } from './sources.tsx';

/**
 * Fields given by a case override the defaults, a web source titled by its id.
 */
const source = (id: string, fields: Partial<Source>): Source => ({
  ...{ id, kind: 'web', title: id, grade: 'file_exact' },
  ...fields,
});
/**
 * Each entry reaches another branch of SourceItem: one link, several links, an unconfirmed
 * address, a file, and a chat message with quote and detail.
 */
const SOURCES = [
  source('Обзор', { links: [{ url: 'https://www.example.org/a' }] }),
  source('Обзоры', { links: [{ url: 'https://example.org/a', title: 'Рынок' }, { url: 'https://WWW.example.com/b' }] }),
  source('Слух', { grade: 'external', unconfirmed: true }),
  source('Таблица', { kind: 'file', file: 'продажи.csv' }),
  source('Из чата', { kind: 'user_words', quote: 'нас сорок', message: 'msg_1', detail: 'вчера' }),
];

/**
 * The mocks are shared by the tests, so the assertions look at the latest call and not at the
 * number of calls.
 */
const openers = {
  Link: ({ href, children }) => <a href={href}>{children}</a>,
  openFile: vi.fn<SourceOpeners['openFile']>(),
  openMessage: vi.fn<SourceOpeners['openMessage']>(),
} satisfies SourceOpeners;

/**
 * Every item gets the same parts, yet they change only «Таблица»: it is the one source of kind
 * file, and its title equals the name of the parts.
 */
const list = (offered: SourceOpeners | null, parts?: ArtifactDatasetParts) => (
  <SourceOpenersContext value={offered}>
    <ul>
      {SOURCES.map((shown) => (
        <SourceItem key={shown.id} source={shown} parts={parts} />
      ))}
    </ul>
  </SourceOpenersContext>
);
/**
 * One array per source, one string per direct child of its body. Text of nested elements runs
 * together without spaces, which is why the badge and the unconfirmed note appear joined in the
 * expectations.
 */
const texts = () =>
  [...document.querySelectorAll('.source-body')].map(({ children }) =>
    [...children].map(({ textContent }) => textContent),
  );

test('outside the application sources are text that keeps every address', async () => {
  const { container } = await render(list(null));
  expect(texts()).toEqual([
    ['Обзор', 'https://www.example.org/a'],
    ['Обзоры', 'Рынок: https://example.org/aexample.com: https://WWW.example.com/b'],
    ['Слух◇ из интернетаадрес не подтверждён'],
    ['Таблица', 'продажи.csv'],
    ['Из чата', '«нас сорок»', 'вчера'],
  ]);
  // Neither links nor buttons may exist here, since there are no openers to handle them.
  expect(container.querySelector('a, button')).toBeNull();
});

test('in the application sources open what they name', async () => {
  await render(list(openers));
  // Now the address is shortened to its host, and titled links lose the address after the colon.
  expect(texts().slice(0, 2)).toEqual([
    ['Обзор', 'example.org'],
    ['Обзоры', 'Рынокexample.com'],
  ]);
  // «Обзоры» has two links, so its own title is plain text and can't be matched here.
  await expect.element(page.getByRole('link', { name: 'Обзор' })).toHaveAttribute('href', 'https://www.example.org/a');
  await userEvent.click(page.getByRole('button', { name: 'Таблица' }));
  expect(openers.openFile).toHaveBeenLastCalledWith('продажи.csv');
  await userEvent.click(page.getByRole('button', { name: 'Из чата' }));
  expect(openers.openMessage).toHaveBeenLastCalledWith('msg_1');
});

test('a table of several files lists them', async () => {
  const items = [
    { file: 'май.xlsx', sheet: 'Итог', deleted: false },
    { file: 'июнь.xlsx', sheet: null, deleted: true },
    { file: null, sheet: null, deleted: false },
  ];
  // Three items out of a total of 4 produce the closing line "ещё 1 из 4".
  const shown = await render(list(openers, { name: 'Таблица', total: 4, items }));
  const table = page.getByRole('button', { name: 'Таблица' });
  // The attribute exists only on a title that unfolds parts, so it tells that button from one that
  // opens a file.
  await expect.element(table).toHaveAttribute('aria-expanded', 'false');
  await userEvent.click(table);
  const parts = [...document.querySelectorAll('.source-parts li')].map(({ textContent }) => textContent);
  expect(parts).toEqual([
    'май.xlsx — лист «Итог»',
    'июнь.xlsx — файл удалён',
    'файл недоступен',
    'Удалено насовсем: ещё 1 из 4',
  ]);
  await userEvent.click(page.getByRole('button', { name: 'май.xlsx' }));
  expect(openers.openFile).toHaveBeenLastCalledWith('май.xlsx');

  // With a total of 1 and a part that isn't deleted, the title must open that file at once instead
  // of unfolding a list.
  await shown.rerender(list(openers, { name: 'Таблица', total: 1, items: items.slice(0, 1) }));
  await userEvent.click(table);
  expect(openers.openFile).toHaveBeenLastCalledWith('май.xlsx');
  await expect.element(table).not.toHaveAttribute('aria-expanded');
});
