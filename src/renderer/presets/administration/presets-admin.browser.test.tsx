/*
 * Drives the presets tab of the settings in a real browser, against a small server that lives in
 * `stored`. Administrative requests end up in `administer`, which reads or changes `stored`, and a
 * test bends its behaviour through `next` and `listing` or puts another function in its place.
 * `changes` reads back from the bridge what was sent, so the tests can compare the requests, the
 * screen and the stored presets. Before each test everything is set back to three enabled presets
 * and the tab is opened.
 */
import { beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { PresetDocument } from '../../../contract/presets.ts';
import type { BoxReply } from '../../../shared/box-reply.ts';
import type { AdminRequest } from '../../../shared/server-requests.ts';
import { keepDraft } from '../../state/kept-drafts.ts';
import { main } from '../../testing/fake-bridge.ts';
import { messageField } from '../../testing/message-field.ts';
import { openApp } from '../../testing/open-app.tsx';

/**
 * Reaches inside the settings dialog only. The buttons of confirmations are looked up on `page`
 * instead.
 */
const settings = page.getByRole('dialog', { name: 'Настройки' });
/**
 * Exact, since names contain each other: `Договоры` is also part of `Ниже: Договоры`.
 */
const button = (name: string | RegExp) => settings.getByRole('button', { name, exact: true });
const field = (name: string) => settings.getByRole('textbox', { name, exact: true });
const sentence = (text: string) => settings.getByText(text, { exact: true });

/**
 * Hides the browser's global of the same name throughout these tests, which is why the page itself
 * is reached as `window.document`. The three prompts give the dragging test an order to check.
 */
const document = (title: string): PresetDocument => ({
  title,
  icon: 'scale',
  hero: { title: 'Проверим договор?', subtitle: 'Приложите файл' },
  sites: [],
  skills: ['review'],
  connectors: [],
  groups: [
    {
      icon: 'folder',
      title: 'Начать',
      jtbd: '',
      previewAssetId: null,
      prompts: ['Найти риски', 'Сравнить', 'Пересказать'].map((name) => ({ title: name, message: `${name}.` })),
    },
  ],
});

const answer = (body: unknown, status = 200): BoxReply => ({ outcome: 'response', status, body });

interface StoredPreset {
  id: string;
  enabled: boolean;
  document: PresetDocument;
}

/** What the server holds, and how it answers the next change. */
let stored: StoredPreset[];
/**
 * Holds for one change. `lose` carries the change out but reports the server as unreachable; a
 * reply given here is returned as it is, with nothing changed; null answers normally.
 */
let next: 'refuse' | 'lose' | BoxReply | null;
/** The list isn't answered before. */
let listing: Promise<void>;

/**
 * The list has to be dealt with before the changes: its name begins with `preset` too, and it
 * would otherwise use up `next`.
 */
function administer({ operation, params, body }: AdminRequest): BoxReply | Promise<BoxReply> {
  if (operation === 'skillsList') return answer({ skills: [{ id: 's', name: 'review' }] });
  // `stored` is read when `listing` resolves, not when the request arrives, so a list held back
  // shows the latest state.
  if (operation === 'presetsList') return listing.then(() => answer({ presets: stored }));
  if (!operation.startsWith('preset')) return answer({});
  if (operation === 'presetDelete') {
    // Deleting comes before `next` is looked at and leaves it for a later change.
    stored = stored.filter(({ id }) => id !== params?.id);
    return answer(null, 204);
  }
  // Taken and cleared at once, so that the change after this one is answered normally.
  const reply = next;
  next = null;
  if (reply && typeof reply === 'object') return reply;
  // Made before the answer is chosen: with `lose` the server has the change although the app is
  // told nothing of it.
  const changed = change(operation, params?.id, body as Partial<StoredPreset> & { ids: string[] });
  return reply === 'lose' ? { outcome: 'unreachable' } : answer(changed);
}

/**
 * Returns what the server would answer with: the whole list for a new order, a single preset
 * otherwise.
 */
function change(
  operation: string,
  id: string | undefined,
  { ids, ...fields }: Partial<StoredPreset> & { ids: string[] },
) {
  if (operation === 'presetsOrder') {
    // Expects ids that are stored; an unknown one would leave undefined in the list. The test of a
    // mismatch replies through `next` and doesn't get here.
    stored = ids.map((each) => stored.find((preset) => preset.id === each)!);
    return { presets: stored };
  }
  if (operation === 'presetCreate') {
    // With three presets stored, the new one becomes `new-3`. It starts switched off, as the note
    // above the list promises.
    stored = [...stored, { id: `new-${stored.length}`, enabled: false, document: fields.document! }];
    return stored.at(-1);
  }
  // Only the fields that were sent are replaced: `{ enabled: false }` keeps the document.
  stored = stored.map((preset) => (preset.id === id ? { ...preset, ...fields } : preset));
  return stored.find((preset) => preset.id === id);
}

/**
 * Leaves out reading the list but keeps its neighbours: the lookahead rejects `presetsList` and
 * lets `presetsOrder` through.
 */
const changes = () =>
  main
    .received('adminRequest')
    .filter(({ operation }) => /^preset(?!sList)/.test(operation))
    .map(({ operation, body }) => [operation, body]);

async function openPresets(): Promise<void> {
  // The shortcut is pressed only after the app has been drawn with its message field.
  await expect.element(messageField).toBeVisible();
  await userEvent.keyboard('{Control>},{/Control}');
  await userEvent.click(button('Пресеты'));
}

const ANNA = { id: 'anna', email: 'anna@example.org', name: 'Анна', role: 'admin' };

beforeEach(async () => {
  // Must come before the app is opened. A draft left by an earlier test would make the tab start
  // in the editor.
  keepDraft(ANNA.id, 'preset', null);
  stored = ['Договоры', 'Встречи', 'Отчёты'].map((title, index) => ({
    id: `p${index}`,
    enabled: true,
    document: document(title),
  }));
  next = null;
  listing = Promise.resolve();
  await openApp({
    signedIn: true,
    answers: {
      // Requests other than `me` get an empty list of presets, so the rows under test come from
      // `administer` alone.
      apiRequest: (name) => (name === 'me' ? answer({ user: ANNA, groups: [] }) : answer({ presets: [] })),
      adminRequest: administer,
    },
  });
  await openPresets();
});

/**
 * Each row has one switch, whose label carries the title. While the editor has replaced the list,
 * this is expected to be empty.
 */
const titles = () =>
  settings
    .getByRole('switch')
    .elements()
    .map((element) => element.getAttribute('aria-label')?.replace('Включён: ', ''));

// Covers a move, a switch and a refused move. The first two must show without waiting for the list
// to be read again; the last must end with what the server holds.
test('presets are put in order and switched off, and the sidebar is told at once', async () => {
  await userEvent.click(button('Ниже: Договоры'));
  await expect.poll(titles).toEqual(['Встречи', 'Договоры', 'Отчёты']);
  // The same row goes on.
  await expect.element(button('Ниже: Договоры')).toHaveFocus();
  // Moving has already made the app ask for the presets. Counting from here proves that switching
  // asks for them as well.
  const readBefore = main.received('apiRequest').length;
  let list = () => {};
  // Holds the list back, so `Выключен` can come only from the answer to the change itself.
  listing = new Promise((resolve) => (list = resolve));
  await userEvent.click(settings.getByRole('switch', { name: 'Включён: Встречи' }));
  await expect.element(sentence('Выключен')).toBeVisible();
  list();
  expect(changes()).toEqual([
    ['presetsOrder', { ids: ['p1', 'p0', 'p2'] }],
    ['presetUpdate', { enabled: false }],
  ]);
  expect(main.received('apiRequest').slice(readBefore)).toContain('presets');

  // The server now holds p1 and p0, while the screen still has three rows. The refusal must lead
  // to the two that are left, in the server's order, not to the order just tried.
  stored = stored.slice(0, 2);
  next = answer({ error: 'preset_order_mismatch' }, 409);
  await userEvent.click(button('Ниже: Встречи'));
  await expect.element(settings.getByRole('alert')).toHaveTextContent('Список пресетов изменился');
  await expect.poll(titles).toEqual(['Встречи', 'Договоры']);
});

// Follows a new preset from an empty form to its second save. The create request must appear once,
// even though its answer never arrives.
test('a new preset tells what is missing, takes a file, and is made only once though its answer is lost', async () => {
  await userEvent.click(button('+ Новый пресет'));
  await userEvent.click(button('Сохранить'));
  await expect.element(sentence('Исправьте отмеченные поля')).toBeVisible();
  await expect.element(field('Название')).toHaveFocus();
  expect(settings.getByText('Заполните поле').elements()).toHaveLength(6);
  // A form with fields missing isn't sent at all.
  expect(changes()).toEqual([]);

  const file = settings.getByLabelText('Файл пресета');
  // Valid JSON, yet no preset: being parsed isn't enough to be taken.
  await userEvent.upload(file, new File(['[]'], 'x.json'));
  await expect.element(sentence('Файл не похож на пресет')).toBeVisible();
  await userEvent.upload(file, new File([JSON.stringify(document('Из файла'))], 'x.json'));
  await expect.element(field('Название')).toHaveValue('Из файла');
  // The preset is stored, but the app hears that the server is unreachable. It still has to arrive
  // at `Сохранено` without a second create.
  next = 'lose';
  await userEvent.click(button('Сохранить'));
  await expect.element(sentence('Сохранено')).toBeVisible();
  await userEvent.fill(field('Название'), 'Ещё раз');
  await userEvent.click(button('Сохранить'));
  // The second save is an update, so the editor must have learned the id of the preset whose
  // answer was lost.
  await expect.poll(changes).toEqual([
    ['presetCreate', { document: document('Из файла') }],
    ['presetUpdate', { document: document('Ещё раз') }],
  ]);
  // Three from the start and one new; a repeated create would make five.
  expect(stored).toHaveLength(4);
});

// Covers two conflicts: the preset was changed by someone else, and then it was deleted. Each time
// the person is asked before anything is written.
test('what another administrator has saved meanwhile is overwritten only when the person says so', async () => {
  await userEvent.click(button('Договоры'));
  await userEvent.fill(field('Название'), 'Мои договоры');
  // Changed behind the editor's back, which still has the document it was opened with.
  stored = stored.map((preset) => ({ ...preset, document: document('Чужая правка') }));
  await userEvent.click(button('Сохранить'));
  await userEvent.click(page.getByRole('button', { name: 'Отмена' }));
  // Cancelling sends nothing, and what was typed stays in the field.
  expect(changes()).toEqual([]);
  await expect.element(field('Название')).toHaveValue('Мои договоры');
  await userEvent.click(button('Сохранить'));
  await userEvent.click(page.getByRole('button', { name: 'Сохранить мою' }));
  await expect.element(sentence('Сохранено')).toBeVisible();
  expect(stored[0]?.document.title).toBe('Мои договоры');

  await userEvent.fill(field('Название'), 'Всё ещё мои');
  // Removes p0, the very preset that is open, so there is nothing left to overwrite and a new one
  // is offered.
  stored = stored.slice(1);
  await userEvent.click(button('Сохранить'));
  await userEvent.click(page.getByRole('button', { name: 'Создать новый' }));
  await expect.poll(() => stored.at(-1)?.document.title).toBe('Всё ещё мои');
  await expect.element(sentence('Сохранено')).toBeVisible();
  await userEvent.fill(field('Название'), 'И снова');
  // The word from the last save must go once the text differs from what was saved.
  await expect.element(sentence('Сохранено')).not.toBeVisible();
  await userEvent.click(button('Сохранить'));
  // Still three: the last save went to the preset just created instead of making another. The
  // first two keep the other administrator's title.
  await expect
    .poll(() => stored.map(({ document: { title } }) => title))
    .toEqual(['Чужая правка', 'Чужая правка', 'И снова']);
});

// Holds an update open to see the form locked, then refuses it and looks for the mark.
test('a refused reference is marked until something changes, and nothing changes while the server thinks', async () => {
  await userEvent.click(button('Договоры'));
  await userEvent.fill(field('Подзаголовок'), 'Приложите договор');
  // Does nothing until the request arrives and puts the real one here. That is why the test waits
  // for one change before it calls `reply`; an earlier call would be lost.
  let reply = (_: BoxReply) => {};
  main.answers.adminRequest = (request) =>
    request.operation === 'presetUpdate'
      ? new Promise<BoxReply>((resolve) => {
          reply = resolve;
        })
      : administer(request);
  await userEvent.click(button('Сохранить'));
  await expect.element(field('Подзаголовок')).toHaveAttribute('readonly');
  await expect.poll(() => changes().length).toBe(1);
  // Names the skill that `document` puts into every preset here, so the editor has a place for the
  // mark.
  const references = [{ kind: 'skill', name: 'review' }];
  reply(answer({ error: 'preset_references_unavailable', references }, 400));
  const mark = sentence('Навык не виден в области пресета');
  await expect.element(mark).toBeVisible();
  await expect.element(field('Подзаголовок')).not.toHaveAttribute('readonly');
  // Any edit takes the mark away, even one in a field that has nothing to do with the skill.
  await userEvent.type(field('Подзаголовок'), '!');
  await expect.element(mark).not.toBeInTheDocument();
  await expect.element(field('Подзаголовок')).toHaveValue('Приложите договор!');
});

// A draft must survive both a press beside the dialog and the end of the session, and be gone once
// the person chooses to leave.
test('a preset half written is asked about, and found again after the session has ended', async () => {
  await userEvent.click(button('Договоры'));
  await userEvent.fill(field('Название'), 'Половина на');
  const backdrop = window.document.querySelector('[data-slot="dialog-overlay"]')!;
  // Near the corner, where the backdrop isn't covered by the dialog.
  await userEvent.click(backdrop, { position: { x: 5, y: 5 } });
  await userEvent.click(page.getByRole('button', { name: 'Остаться' }));
  await expect.element(field('Название')).toHaveValue('Половина на');
  await expect.element(field('Название')).toHaveFocus();
  main.pushSignedIn(false);
  await expect.element(page.getByLabelText('Пароль')).toBeVisible();
  main.pushSignedIn(true);
  // No preset is pressed after this: the tab itself must open the editor with the kept draft.
  await openPresets();
  await expect.element(field('Название')).toHaveValue('Половина на');
  await userEvent.click(button('Все пресеты'));
  await userEvent.click(page.getByRole('button', { name: 'Уйти' }));
  // Opened from the list again, it shows the stored title, so the draft was dropped on leaving.
  await userEvent.click(button('Договоры'));
  await expect.element(field('Название')).toHaveValue('Договоры');
});

test('a preset that is deleted takes along what was being written in it', async () => {
  await userEvent.click(button('Договоры'));
  await userEvent.fill(field('Название'), 'Половина на');
  await userEvent.click(button('Удалить пресет'));
  // Exact, or the name would match `Удалить пресет` as well.
  await userEvent.click(page.getByRole('button', { name: 'Удалить', exact: true }));
  await expect.poll(titles).toEqual(['Встречи', 'Отчёты']);
  // Going to another tab and back mounts this one afresh. Had the draft outlived its preset, the
  // editor would open and no titles would be found.
  await userEvent.click(button('Оформление'));
  await userEvent.click(button('Пресеты'));
  await expect.poll(titles).toEqual(['Встречи', 'Отчёты']);
});

// The session ends while a create is still on its way. When the save succeeds after that, its
// draft has to go too.
test('what was saved after the session had ended isn’t offered to be saved again', async () => {
  await userEvent.click(button('+ Новый пресет'));
  const file = new File([JSON.stringify(document('Из файла'))], 'x.json');
  await userEvent.upload(settings.getByLabelText('Файл пресета'), file);
  await expect.element(field('Название')).toHaveValue('Из файла');
  let reply = () => {};
  const held = new Promise<void>((resolve) => {
    reply = resolve;
  });
  // The wait comes before `administer`, so the preset is stored only after `reply`, when the
  // settings are already closed.
  main.answers.adminRequest = async (request) => {
    if (request.operation === 'presetCreate') await held;
    return administer(request);
  };
  await userEvent.click(button('Сохранить'));
  // The request has to be out before the session ends.
  await expect.poll(() => changes().length).toBe(1);
  main.pushSignedIn(false);
  await expect.element(settings).not.toBeInTheDocument();
  reply();
  await expect.element(page.getByLabelText('Пароль')).toBeVisible();
  expect(stored).toHaveLength(4);
  main.pushSignedIn(true);
  await openPresets();
  // Titles are found only if the list is shown; a draft still kept would have opened the editor
  // instead.
  await expect.poll(titles).toContain('Из файла');
});

// One drag that moves a prompt, then two that must change nothing: a grip dropped outside the
// list, and selected text dropped on a row.
test('a prompt is dragged by its grip, within its own group only', async () => {
  await userEvent.click(button('Договоры'));
  // `children` is a live collection, so `rows[1]` further down is whatever row stands second by
  // then.
  const rows = settings.getByRole('list', { name: 'Промпты группы 1' }).element().children;
  // Labels go by place, not by prompt: after the move, 1.1 is the title of the prompt that has
  // come first.
  const titleOf = (place: number) => field(`Заголовок промпта 1.${place}`);
  const order = () => [1, 2, 3].map((place) => (titleOf(place).element() as HTMLInputElement).value);
  const grip = rows[0]!.querySelector('span')!;
  // The pointer finds nothing where the page has scrolled away under it.
  grip.scrollIntoView({ block: 'center' });
  await userEvent.dragAndDrop(grip, field('Сообщение промпта 1.2'));
  const moved = ['Сравнить', 'Найти риски', 'Пересказать'];
  await expect.poll(order).toEqual(moved);
  const note = field('Для авторов: какую задачу человека закрывает группа');
  // Dropped on a field of the group outside the list: the order stays, and no text may land in the
  // field.
  await userEvent.dragAndDrop(grip, note);
  // Selects the title, so that the browser drags text. A row must not take that for a prompt being
  // moved.
  await userEvent.tripleClick(titleOf(1));
  await userEvent.dragAndDrop(titleOf(1), rows[1]!.querySelector('span')!);
  expect(order()).toEqual(moved);
  await expect.element(note).toHaveValue('');
});

test('an icon is found and taken by keyboard', async () => {
  await userEvent.click(button('Договоры'));
  await userEvent.click(button('Иконка пресета: scale'));
  // Typed without pressing the search field first, so it must have the focus on opening. The words
  // are in the other order than in `shopping-cart` and still find it.
  await userEvent.keyboard('cart shopping');
  await expect.element(page.getByRole('option', { name: 'shopping-cart', exact: true })).toBeVisible();
  // The arrow marks the first result and Enter takes it.
  await userEvent.keyboard('{ArrowDown}{Enter}');
  // Either icon may come first in the results. The focus must be back on the button, whose name
  // now holds the icon taken.
  await expect
    .element(button('Иконка пресета: baggage-claim').or(button('Иконка пресета: shopping-cart')))
    .toHaveFocus();
});
