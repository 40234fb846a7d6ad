/*
 * Runs the app against a fake bridge and follows a person through the preset «Встречи», first
 * without chats and then with some. openWithPreset supplies the preset, the sessions of this
 * device and the threads of the preset's section. What appears is polled or awaited, since answers
 * and searches arrive after the action that asks for them.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { success } from '../../shared/result.ts';
import { main } from '../testing/fake-bridge.ts';
import { messageField } from '../testing/message-field.ts';
import { openApp } from '../testing/open-app.tsx';
import { session, thread } from '../testing/sample-chats.ts';
import { MEETINGS } from '../testing/sample-presets.ts';
import { rememberPresetChat } from './queries/preset-chats.ts';

/**
 * The parts of a thread page that stay the same: there is no further page, and nothing is being
 * deleted or waiting.
 */
const PAGE = { next_cursor: null, onServer: [], deleting: [], parked: [], waiting: [] };
const SESSIONS = [session('Повестка'), session('Письмо'), session('Протокол')];

const screen = page.getByRole('main', { name: 'Встречи', exact: true });
/**
 * A function, so that each poll reads the rows anew. The first button of a row holds its title.
 */
const titles = () =>
  screen
    .getByRole('listitem')
    .elements()
    .map((row) => row.querySelector('button')?.textContent);
const pressPreset = () => userEvent.click(page.getByRole('button', { name: 'Встречи' }).first());

/** With one chat that only the server knows to be of the preset. */
const openWithPreset = (chats: readonly string[]) =>
  openApp({
    signedIn: true,
    answers: {
      // Only the list of presets gets an answer; other operations find the server unreachable.
      apiRequest: (operation) =>
        operation === 'presets'
          ? {
              ...{ outcome: 'response', status: 200 },
              body: { presets: [{ id: 'meetings', document: MEETINGS, updatedAt: '' }] },
            }
          : { outcome: 'unreachable' },
      chatListSessions: () => success(SESSIONS),
      chatListThreads: ({ section, q = '' } = {}) => {
        // Threads are given for this preset's section alone. The id is lowered but the query is
        // not, so a search here has to be typed in lower case.
        const listed = section === 'preset:meetings' ? chats.filter((id) => id.toLowerCase().includes(q)) : [];
        return success({ ...PAGE, items: listed.map((id) => thread(id, { preset_id: 'meetings' })) });
      },
    },
  });

// Without chats, the preset opens its start page with the field focused instead of an empty list.
// The prompt has to carry the preset's title, and the new session its id.
test('a preset begins with its first chat, whose every message tells the engine of it', async () => {
  await openWithPreset([]);
  await pressPreset();
  await expect.element(page.getByRole('heading', { name: MEETINGS.hero.title })).toBeVisible();
  await expect.element(messageField).toHaveFocus();
  await userEvent.keyboard('Повестка?{Enter}');
  await expect.poll(() => main.prompts[0]?.preset?.title).toBe('Встречи');
  expect(main.received('chatCreateSession')[0]).toMatchObject({ preset: { id: 'meetings' } });
});

test('later it opens its chats, wherever they were started, and leads from them back', async () => {
  await openWithPreset(['Протокол']);
  // The server doesn't list «Письмо» under the preset; this mark alone brings it in, after the
  // listed one. «Повестка» has no such mark and must stay out.
  rememberPresetChat('Письмо', 'meetings');
  await expect.element(messageField).toHaveFocus();
  await pressPreset();
  await expect.poll(titles).toEqual(['Протокол', 'Письмо']);
  const search = screen.getByRole('searchbox', { name: 'Поиск по чатам пресета' });
  await expect.element(search).toHaveFocus();
  await userEvent.keyboard('прото');
  await expect.poll(titles).toEqual(['Протокол']);
  // Escape empties the search and leaves the screen open, so both chats are back.
  await userEvent.keyboard('{Escape}');
  await expect.poll(titles).toHaveLength(2);

  await userEvent.click(screen.getByRole('button', { name: 'Письмо' }));
  await expect.element(screen).not.toBeInTheDocument();
  await userEvent.click(page.getByRole('main').getByRole('button', { name: 'Встречи' }));
  await expect.element(screen).toBeVisible();
  await userEvent.click(screen.getByRole('button', { name: 'Новый чат' }));
  await expect.element(page.getByRole('heading', { name: MEETINGS.hero.title })).toBeVisible();
});
