/*
 * Runs the files card and the full files screen in a real browser against a fake main process.
 * Each test sets the answers of `main`, acts through roles and visible names, and then checks what
 * is shown or which requests `main` received. Several answers are promises that the test settles
 * by hand, so that it can look at the page while work is still under way. The answers are reset
 * before each test, and the list answer reads the shared `files` variable anew at each call.
 */
import '../theme.css';
import type { ReactNode } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { FilePreparation } from '../../contract/file-preparation.ts';
import type { LibraryFile } from '../../contract/files.ts';
import { type Refusal, refusal, success } from '../../shared/result.ts';
import { Toaster } from '../kit/toaster.tsx';
import { SidebarScope } from '../sidebar/sidebar.tsx';
import { main } from '../testing/fake-bridge.ts';
import { FilesCard } from './files-card.tsx';
import { MyFilesScreen } from './my-files-screen.tsx';

/**
 * The id is the letter repeated 32 times after `fil_`, so two files in a test need different
 * letters. `more` comes last and overrides any default.
 */
const file = (letter: string, name: string, more: Partial<LibraryFile> = {}): LibraryFile => ({
  fileId: `fil_${letter.repeat(32)}`,
  name,
  sizeBytes: 1536,
  origin: 'library',
  createdAtMs: 0,
  trashedAtMs: null,
  expiresAtMs: null,
  ...more,
});
const UNUSED = { threads: [], dashboards: [], datasets: [] };

const button = (name: string | RegExp) => page.getByRole('button', { name });
const dialog = page.getByRole('dialog');
/**
 * The toaster is rendered beside the tested part because some outcomes are told there, as alerts,
 * rather than in the file's row.
 */
const inScope = (children: ReactNode) => (
  <SidebarScope>
    {children}
    <Toaster />
  </SidebarScope>
);
const openScreen = () => render(inScope(<MyFilesScreen activeId={null} onClose={() => {}} />));

let files: LibraryFile[];
beforeEach(() => {
  files = [file('a', 'Отчёт.docx')];
  main.reset({
    answers: {
      // Reads `files` when called, so a test changes the next answer just by reassigning the
      // variable.
      filesList: () => success(files),
      filesUsage: () => success(UNUSED),
      chatFilePreparation: () => success({ state: 'unprepared' }),
    },
  });
});

test('a file of the chat says how far the server is with it, each time it is asked under another name', async () => {
  // The answer closes over this variable, so setting it later changes what the next poll gets.
  let state: FilePreparation['state'] = 'preparing';
  main.answers.chatFilePreparation = () => success({ state });
  // `shouldAdvanceTime` lets the mocked clock also move along with real time, so that whatever
  // waits on these timers isn't stuck between the manual jumps.
  vi.useFakeTimers({ toFake: ['setInterval', 'setTimeout', 'clearTimeout', 'clearInterval'], shouldAdvanceTime: true });
  await render(inScope(<FilesCard chatId="chat" />));
  await expect.element(page.getByText('Готовлю')).toBeVisible();
  state = 'ready';
  // Matches the 5000 ms interval at which a file in preparation is asked about again.
  await vi.advanceTimersByTimeAsync(5000);
  await expect.element(page.getByText('Готов', { exact: true })).toBeVisible();
  const asked = main.received('chatFilePreparation');
  // A repeated reading name would make the set smaller than the list of requests.
  expect(new Set(asked.map(({ readingId }) => readingId)).size).toBe(asked.length);
  // Longer than one polling interval: once the state is `ready`, polling stops and the number of
  // requests must not grow.
  await vi.advanceTimersByTimeAsync(6000);
  expect(main.received('chatFilePreparation')).toHaveLength(asked.length);
  vi.useRealTimers();

  // Another one comes from the composer.
  files = [...files, file('b', 'План.pdf')];
  main.push('filesLinked', 'chat');
  await expect.element(button('План.pdf')).toBeVisible();
});

test('a file of the chat is opened, with a word on what kept it from that, and leaves the chat', async () => {
  // Taken one per click: a refusal, then a copy that was changed, then the plain success of the
  // fallback. The loop below expects their three notes in this order, the last being empty.
  const answers = [refusal('runnable'), { ...success('/copy'), changed: 'beside' as const }];
  main.answers.filesOpen = () => answers.shift() ?? success('/copy');
  main.answers.filesUnlink = () => refusal('unreachable');
  main.answers.filesUsage = () => success({ ...UNUSED, threads: [{ threadId: 'chat', title: 'Чат' }] });
  await render(inScope(<FilesCard chatId="chat" />));
  await userEvent.click(button('Отчёт.docx'));
  // 1536 bytes are 1.5 × 1024. The pattern is anchored so that the usage answer, which names a
  // chat, is shown to add nothing to the line.
  await expect.element(page.getByText('1,5 КБ')).toHaveTextContent(/^1,5 КБ$/);
  for (const word of [/не запускает/, /изменённая копия/, /^$/]) {
    await userEvent.click(button('Открыть'));
    await expect.element(page.getByRole('listitem').getByRole('status')).toHaveTextContent(word);
  }
  await userEvent.click(button('Убрать из чата'));
  await expect.element(page.getByText('Не удалось убрать файл из чата')).toBeVisible();
  main.answers.filesUnlink = () => {
    files = [];
    return success(null);
  };
  await userEvent.click(button('Убрать из чата'));
  await expect.element(page.getByText('Пока пусто')).toBeVisible();
  // The focused button vanishes with its row, so focus has to land on something that remains: the
  // header of the card.
  await expect.element(button('«Файлы» в контексте')).toHaveFocus();
});

test('what was made of a file can be destroyed only by who was told what that is', async () => {
  // Replaced by the resolver each time usage is asked for, so the test decides when, and with
  // what, the dialog learns where the file is used.
  let tell = (_: ReturnType<typeof success<typeof UNUSED>> | Refusal) => {};
  main.answers.filesUsage = () => new Promise((resolve) => (tell = resolve));
  main.answers.filesDelete = () => refusal('unreachable');
  await openScreen();
  await userEvent.click(button('Удалить'));
  await expect.element(button('Отмена')).toHaveFocus();
  await expect.element(button('Файл и всё посчитанное')).toBeDisabled();
  await expect.element(button('Только файл')).toBeDisabled();
  tell(success(UNUSED));
  await expect.element(button('Файл и всё посчитанное')).toBeEnabled();
  await expect.element(dialog).toHaveTextContent('Файл нигде не используется.');
  // Focus is still on the cancel button, so Enter closes the dialog without deleting. The single
  // request checked at the end confirms it.
  await userEvent.keyboard('{Enter}');

  // What was read before says nothing of now.
  await userEvent.click(button('Удалить'));
  // The first answer is known by now, yet the dialog has to check again before it offers to
  // destroy anything more than the file.
  await expect.element(dialog).toHaveTextContent('Проверяем, где используется файл…');
  tell(refusal('unreachable'));
  await expect.element(button('Только файл')).toBeEnabled();
  // With usage unknown, the wider deletion isn't offered at all, while deleting just the file
  // stays possible.
  await expect.element(button('Файл и всё посчитанное')).not.toBeInTheDocument();
  await userEvent.click(button('Только файл'));
  await expect.element(page.getByRole('listitem')).toHaveTextContent('Не удалось удалить файл');
  expect(main.received('filesDelete')).toEqual([{ fileId: files[0]?.fileId, mode: 'file' }]);
});

test('a new version goes on when its row is left: it is found there again, and its end is told', async () => {
  let end = (_: Refusal) => {};
  main.answers.filesReplace = () => new Promise((resolve) => (end = resolve));
  const screen = (shown: boolean) => inScope(shown && <MyFilesScreen activeId={null} onClose={() => {}} />);
  const { rerender } = await render(screen(true));
  // The second click of the pair must not start another replacement; the count of requests below
  // covers this click and the later forced one.
  await userEvent.dblClick(button('Заменить новой версией'));
  await rerender(screen(false));
  await rerender(screen(true));
  await expect.element(page.getByRole('listitem')).toHaveTextContent('Загружаю новую версию…');
  // The button is off while the replacement runs, and an ordinary click would wait for it to be
  // enabled. `force` skips that wait.
  await userEvent.click(button('Заменить новой версией'), { force: true });
  expect(main.received('filesReplace')).toHaveLength(1);
  await rerender(screen(false));
  end(refusal('quota_exceeded'));
  // The row is unmounted when the refusal arrives, so it's told in an alert, which has to name the
  // file. Name and reason are separate elements, hence no space between them.
  await expect.element(page.getByRole('alert')).toHaveTextContent('Отчёт.docxНе хватает места');
  await userEvent.click(button('Закрыть'));
});

test('what comes of a file’s opening is told over the screen that covers the chat, and only where it was begun', async () => {
  let end = (_: Refusal) => {};
  main.answers.filesOpen = () => new Promise((resolve) => (end = resolve));
  // The card stays mounted but inert under the screen, so its opening goes on while the person
  // can't reach its note.
  const screen = (covered: boolean) =>
    inScope(
      <>
        <div inert={covered}>
          <FilesCard chatId="chat" />
        </div>
        {covered && <MyFilesScreen activeId={null} onClose={() => {}} />}
      </>,
    );
  const { rerender } = await render(screen(false));
  await userEvent.click(button('Отчёт.docx'));
  await userEvent.click(button('Открыть'));
  await rerender(screen(true));
  // Work on a file is known to every place that shows it: an opening begun in the card turns off
  // deletion in this row.
  await expect.element(button('Удалить')).toHaveAttribute('aria-disabled', 'true');
  end(refusal('disk_full'));
  await expect.element(page.getByRole('alert')).toHaveTextContent('Отчёт.docxНа диске закончилось место');
  await expect.element(button('Удалить')).not.toHaveAttribute('aria-disabled');
  // The row here didn't begin the opening, so it must not show the outcome as its own note.
  await expect.element(page.getByRole('list', { name: 'Список файлов' })).not.toHaveTextContent('место');
  await userEvent.click(button('Закрыть'));
});

test('files are searched by name; without the server, those known stay, and a search that can’t be made finds nothing', async () => {
  // An absent `q` becomes the empty string, which every name includes, so a plain listing returns
  // all files.
  main.answers.filesList = (query) => {
    const { view, q = '' } = query ?? {};
    return success(view === 'trash' ? [] : files.filter(({ name }) => name.includes(q)));
  };
  await openScreen();
  await expect.element(page.getByRole('searchbox')).toHaveFocus();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  await userEvent.keyboard('  план ');
  await vi.advanceTimersByTimeAsync(1000);
  vi.useRealTimers();
  await expect.element(page.getByText('Ничего не найдено по «план»')).toBeVisible();
  // Each typed letter changes the query key and aborts the wait of the search before it, so only
  // the last text reaches the server. The spaces are trimmed: the leading ones still mean an empty
  // search and ask for nothing new.
  expect(main.received('filesList')).toEqual([{ view: 'files' }, { view: 'files', q: 'план' }]);
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByText('Отчёт.docx')).toBeVisible();
  await userEvent.click(page.getByRole('radio', { name: 'Корзина' }));
  await expect.element(page.getByText('Корзина пуста.')).toBeVisible();
  await userEvent.click(page.getByRole('radio', { name: 'Файлы' }));
  main.answers.filesList = () => refusal('unreachable');
  main.push('filesLinked', 'chat');
  await expect.element(page.getByText('Нет связи с сервером')).toBeVisible();
  // The refused refetch leaves the last good list in place beside the notice.
  await expect.element(page.getByText('Отчёт.docx')).toBeVisible();
});
