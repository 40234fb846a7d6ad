/*
 * Drives the screen for adding skills in a browser, over a fake bridge that answers the admin
 * requests. The tests choose files or a folder, press buttons by their names, and check the texts
 * shown, the requests sent and the callbacks called. Where timing matters, a reply is a promise
 * the test settles itself, so it can add files or leave while a sending is under way.
 */
import '../../theme.css';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { BoxReply } from '../../../shared/box-reply.ts';
import type { AdminRequest } from '../../../shared/server-requests.ts';
import { GuardedArea } from '../../kit/settings/leave-guard.tsx';
import { Toaster } from '../../kit/toaster.tsx';
import { main } from '../../testing/fake-bridge.ts';
import { AddSkillScreen } from './add-skill-screen.tsx';

const replied = (status: number, body: unknown = {}): BoxReply => ({ outcome: 'response', status, body });

/**
 * The content defaults to the path, so a request's text or bytes tell which file it came from.
 * `webkitRelativePath` is read-only on a File and has to be defined anew.
 */
const file = (path: string, content = path) => {
  const made = new File([content], path.split('/').at(-1)!);
  Object.defineProperty(made, 'webkitRelativePath', { value: path.includes('/') ? path : '' });
  return made;
};

/** What leaving would lose: the settings ask before. */
const unsaved = new Set<() => void>();
/**
 * Plays the settings' guard: it registers on call and returns the undo, so a size of 1 means the
 * screen currently has something to lose.
 */
const noteUnsaved = (letGo: () => void) => {
  unsaved.add(letGo);
  return () => unsaved.delete(letGo);
};

async function open(answer: (request: AdminRequest) => BoxReply | Promise<BoxReply>) {
  main.reset({ answers: { adminRequest: answer } });
  const told = { onDone: vi.fn(), onBack: vi.fn(), onFolderAdded: vi.fn(), onFoldersStale: vi.fn() };
  const screen = await render(
    <GuardedArea value={noteUnsaved}>
      <AddSkillScreen writable={[{ kind: 'box', label: 'Всей компании' }]} folders={[]} preselected={null} {...told} />
      <Toaster />
    </GuardedArea>,
  );
  // Takes the screen away but keeps a toaster on the page, where results that come later can still
  // be shown.
  const leave = () => screen.rerender(<Toaster />);
  return { ...told, leave };
}

const choose = (...files: readonly File[]) => {
  const input = document.querySelector<HTMLInputElement>('input[type="file"]')!;
  // A list of files can't be given paths: they are told as the picker tells them.
  Object.defineProperty(input, 'files', { value: files, configurable: true });
  // React listens at the root, so an event that did not bubble would not reach the handler.
  input.dispatchEvent(new Event('change', { bubbles: true }));
};
const press = (name: string) => userEvent.click(page.getByRole('button', { name, exact: true }));

test('each skill is sent by itself, and what was refused can be sent again', async () => {
  // The server refuses by the text of the skill; emptying the set later lets the same answer
  // function accept it.
  const refused = new Set(['b']);
  const { onDone } = await open(({ body }) => {
    const { skillMd } = body as { skillMd: string };
    const rejected = [{ reason: 'description_missing' }];
    return refused.has(skillMd) ? replied(400, { error: 'invalid_request', details: { rejected } }) : replied(201);
  });
  // Four files make three skills: data.zip lies in the folder of a SKILL.md and goes along as a
  // reference of 'a', not as an archive of its own.
  choose(file('kit/a/SKILL.md', 'a'), file('kit/a/data.zip'), file('kit/b/SKILL.md', 'b'), file('kit/c/SKILL.md'));
  await press('Добавить 3 навыка');
  await expect.element(page.getByText('b — В шапке навыка нет описания')).toBeVisible();
  await expect.element(page.getByText('a — Добавлен')).toBeVisible();
  // Called although 'b' was refused, because the other two were added.
  expect(onDone).toHaveBeenCalledOnce();

  refused.clear();
  await press('Повторить неудавшиеся');
  await expect.element(page.getByText('b — Добавлен')).toBeVisible();
  const sent = main.received('adminRequest').map(({ body }) => body as { skillMd: string; references: unknown[] });
  // Three requests in the order of choosing, then 'b' alone: a retry does not send again what was
  // already added.
  expect(sent.map(({ skillMd, references }) => [skillMd, references.length])).toEqual([
    ['a', 1],
    ['b', 0],
    ['kit/c/SKILL.md', 0],
    ['b', 0],
  ]);
});

test('two archives are two, and what comes during a sending waits', async () => {
  // The executor below runs at once and puts the real resolver here; the empty function only lets
  // the variable be called without a check.
  let answerFirst = (_: BoxReply) => {};
  const first = new Promise<BoxReply>((resolve) => {
    answerFirst = resolve;
  });
  // Both requests get the same promise, so the first waits until the test settles it and the
  // second is then answered without delay.
  await open(() => first);
  choose(file('one.zip'), file('two.skill'));
  await expect.poll(() => unsaved.size).toBe(1);
  await press('Добавить 2 навыка');
  await expect.element(page.getByText('Добавляем 1 из 2…')).toBeVisible();
  // Both pending skills are on their way, and 2 > 2 is false, so leaving would lose nothing. The
  // file added next makes it 3 > 2.
  expect(unsaved.size).toBe(0);
  choose(file('notes.md'));
  await expect.poll(() => unsaved.size).toBe(1);
  answerFirst(replied(201));
  await expect.element(page.getByRole('button', { name: 'Добавить 1 навык' })).toBeVisible();
  await expect.element(page.getByRole('button', { name: 'Убрать notes.md из списка' })).toBeVisible();
  // Two requests, though three files were chosen: notes.md came too late for this round and stays
  // in the list.
  expect(main.received('adminRequest')).toMatchObject([
    { operation: 'skillArchiveUpload', query: { area: 'personal' }, bytes: new TextEncoder().encode('one.zip') },
    { operation: 'skillArchiveUpload', query: { area: 'personal' }, bytes: new TextEncoder().encode('two.skill') },
  ]);
});

test('whoever leaves in the middle is told what was refused', async () => {
  let answerFirst = (_: BoxReply) => {};
  const first = new Promise<BoxReply>((resolve) => {
    answerFirst = resolve;
  });
  // Taken in order: 'a' waits for the test, 'b' is refused, 'c' is accepted.
  const answers = [first, replied(403), replied(201)];
  const { leave, onDone } = await open(() => answers.shift()!);
  choose(file('a/SKILL.md'), file('b/SKILL.md'), file('c/SKILL.md'));
  await press('Добавить 3 навыка');
  // Happens before the first reply, so 'b' and 'c' are sent after the screen is gone.
  await leave();
  answerFirst(replied(201));
  await expect.element(page.getByRole('alert')).toHaveTextContent('Не добавлено: bНедостаточно прав');
  await press('Закрыть');
  // Reached without the screen as well, since 'a' and 'c' were added.
  expect(onDone).toHaveBeenCalledOnce();
});

test('nothing is sent on once the session has ended', async () => {
  const { onDone } = await open(() => ({ outcome: 'no_session' }));
  choose(file('a/SKILL.md'), file('b/SKILL.md'));
  await press('Добавить 2 навыка');
  await expect.element(page.getByText('b — Сессия закончилась')).toBeVisible();
  await expect.element(page.getByRole('alert')).toHaveTextContent('Не добавлено: a, b');
  await press('Закрыть');
  // One request for two skills: the first reply ends the round, and 'b' is reported as not added
  // without having been sent.
  expect(main.received('adminRequest')).toHaveLength(1);
  expect(onDone).not.toHaveBeenCalled();
});

test('a refused folder keeps its name, and a made one is chosen', async () => {
  // The first attempt meets a conflict, the second succeeds.
  const answers = [replied(409, { error: 'conflict' }), replied(201, { id: 'new', name: 'Письма' })];
  const { onFolderAdded } = await open(() => answers.shift()!);
  await userEvent.click(page.getByRole('combobox', { name: 'Папка', exact: true }));
  await userEvent.click(page.getByRole('option', { name: 'Новая папка' }));
  const field = page.getByRole('textbox', { name: 'Название новой папки' });
  await expect.element(field).toHaveFocus();
  // The leading space shows below that a refusal leaves the typed text exactly as it was.
  await userEvent.keyboard(' Письма{Enter}');
  await expect.element(page.getByRole('alert')).toHaveTextContent('Такая запись уже есть');
  await expect.element(field).toHaveValue(' Письма');
  // Sent without touching the field, so it works only if the focus stayed there after the refusal.
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('combobox', { name: 'Папка', exact: true })).toHaveFocus();
  // The reply has no scope; the key comes from the area chosen on the screen.
  expect(onFolderAdded).toHaveBeenCalledWith({ id: 'new', name: 'Письма', scopeKey: 'personal' });
});
