/*
 * Opens the permission dialog over a chat in a browser and checks its words, the buttons that can
 * be pressed and the answers that these give. `ask` lays a case's fields over a base request and
 * hands back spies for the answers; `askForScript` first has the fake bridge hold a script call
 * and then goes through `ask`. Two tables compare the text of many requests. The last test leads
 * the keyboard through two requests in turn, which it switches by the `asked` observable.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { BLENDER_RUN_PYTHON } from '../../../contract/tool-names.ts';
import { createObservable, useSelected } from '../../state/observable.ts';
import { main } from '../../testing/fake-bridge.ts';
import { messageField } from '../../testing/message-field.ts';
import { openThread } from '../../testing/open-thread.tsx';
import type { ConnectorAsk, PermissionRequest } from '../permission-request.ts';
import { PermissionDialog } from './permission-dialog.tsx';

/**
 * With `path` null and no upload, this request ends in the general dialog. A case adds just the
 * fields that lead it elsewhere.
 */
const REQUEST: PermissionRequest = {
  id: 'per_1',
  sessionID: 'chat',
  kind: 'edit',
  detail: null,
  path: null,
  folder: '/chat',
  resolvedPath: null,
  resolvedFolder: null,
  area: null,
  guards: null,
  deed: null,
  url: null,
  reach: null,
};

/**
 * Locators search the page anew at each use, so these can be made before a dialog exists and serve
 * every test.
 */
const dialog = page.getByRole('alertdialog');
const button = (name: string) => dialog.getByRole('button', { name });

async function ask(request: Partial<PermissionRequest>, busy = false) {
  const answers = { onReply: vi.fn(), onAlways: vi.fn(), onStop: vi.fn() };
  const { unmount } = await openThread([], {
    decision: <PermissionDialog request={{ ...REQUEST, ...request }} directory="/chat" busy={busy} {...answers} />,
  });
  // Callers may read text and buttons without waiting, since the dialog is on the page by the time
  // this resolves.
  await expect.element(dialog).toBeVisible();
  return { ...answers, unmount };
}

/** The chat holds the call that waits, a moment after it was asked about. */
async function askForScript(code: string) {
  const state = { input: { code } };
  const part = { type: 'tool', tool: BLENDER_RUN_PYTHON, messageID: 'm', callID: 'c', state };
  // Each load takes one entry: the first finds no messages, the second the message with the call,
  // and later ones an empty list again, as `shift` then gives undefined. The ids `m` and `c` are
  // the same in the message and in the request, which ties the two together.
  const loads = [[], [{ info: { id: 'm', role: 'assistant' }, parts: [part] }]];
  main.reset({ answers: { chatLoadMessages: () => ({ ok: true, value: loads.shift() ?? [] }) } });
  return ask({ kind: BLENDER_RUN_PYTHON, messageID: 'm', callID: 'c' });
}
const run = button('Выполнить этот скрипт');
const script = dialog.getByRole('region', { name: 'Текст скрипта' });

test('a short script can be run at once, exactly as it was shown', async () => {
  const { onReply } = await askForScript('print(1)\n');
  await userEvent.click(run);
  // The second argument is the approved script, and its final line break has to survive.
  expect(onReply.mock.calls).toEqual([['once', 'print(1)\n']]);
});

test('a script with a hidden character shows it, and can only be refused', async () => {
  const { onReply } = await askForScript('a\u200b = 1');
  await expect.element(script).toHaveTextContent('a[U+200B] = 1');
  await expect.element(run).toBeDisabled();
  await userEvent.click(button('Отклонить'));
  // A refusal approves no script, so that place is undefined and the reason for the model comes
  // third.
  expect(onReply.mock.calls).toEqual([['reject', undefined, expect.stringContaining('invisible')]]);
});

test('a very long script is there as a whole, and can be run once its end was seen', async () => {
  const lines = Array.from({ length: 100_000 }, (_, line) => `print(${line}, "${'long '.repeat(line % 40)}")`);
  const { onReply } = await askForScript(lines.join('\n'));
  await expect.element(script).toBeVisible();
  // `textContent` also holds what the browser hasn't laid out, and unlike `toHaveTextContent` it
  // leaves line breaks as they are.
  expect(script.element().textContent).toBe(lines.join('\n'));
  await expect.element(run).toBeDisabled();
  // Tab goes from the dialog to the script, and End scrolls that to its last line, which is what
  // enables the button.
  await userEvent.keyboard('{Tab}{End}');
  await expect.element(run).toBeEnabled();
  await userEvent.click(run);
  // Comparing lengths keeps a failure from printing the whole script twice.
  expect(onReply.mock.calls[0]?.[1]).toHaveLength(lines.join('\n').length);
});

test('a script that can’t be found out can’t be allowed', async () => {
  // Without `messageID` and `callID` the request names no call from which the script could be
  // read.
  const { onStop } = await ask({ kind: BLENDER_RUN_PYTHON });
  await expect.element(dialog.getByRole('alert')).toHaveTextContent('Не удалось показать текст скрипта');
  await expect.element(run).toBeDisabled();
  await userEvent.click(button('Остановить ход'));
  expect(onStop).toHaveBeenCalledOnce();
});

/**
 * Here the connector is known and its tool may be allowed for good; the cases below change one
 * field at a time.
 */
const VERDICT: ConnectorAsk = {
  connectorId: 'con_1',
  connectorName: 'Почта',
  tool: 'send',
  group: 'write',
  alwaysAsk: false,
  decision: 'ask',
  arguments: {},
};
/**
 * U+202E turns the direction of the text that follows it, so it has to appear as a visible code.
 */
const CALL = { name: 'mail-send', arguments: { to: 'a\u202eb' } };

// Each row has the case's name, its fields, the words to find and the buttons enabled besides
// stopping and refusing. The first pattern needs the `s` flag because the arguments are printed
// over several lines. «Всегда» is expected only for a known connector whose tool isn't always
// asked about.
test.each<[string, Partial<PermissionRequest>, RegExp, string[]]>([
  [
    'known',
    { connectorAsk: VERDICT, connectorCall: CALL },
    /Почта — send\?Изменения\{.*a\[U\+202E\]b/s,
    ['Один раз', 'Всегда'],
  ],
  [
    'without arguments',
    { connectorAsk: VERDICT, connectorCall: { name: '', arguments: {} } },
    /Изменения$/,
    ['Один раз', 'Всегда'],
  ],
  [
    'always asked about',
    { connectorAsk: { ...VERDICT, alwaysAsk: true }, connectorCall: CALL },
    /Администратор/,
    ['Один раз'],
  ],
  [
    'of an unknown connector',
    { connectorAsk: { ...VERDICT, connectorId: null }, connectorCall: CALL },
    /Почта/,
    ['Один раз'],
  ],
  ['unread', { connectorAsk: VERDICT, connectorCall: { ...CALL, argumentsMissing: true } }, /Не удалось показать/, []],
  ['unknown', {}, /действие в коннекторе\?Не удалось показать/, []],
])('a connector’s call that is %s', async (_, request, words, allowed) => {
  await ask({ kind: 'orvanta_mail-send', ...request });
  const buttons = dialog.getByRole('button').elements();
  // `textContent` joins the paragraphs without spaces, and the button labels at its end are cut
  // off from the first one on.
  expect(dialog.element().textContent?.replace(/Остановить ход.*/, '')).toMatch(words);
  expect(buttons.filter((each) => each.matches(':enabled')).map((each) => each.textContent)).toEqual([
    'Остановить ход',
    'Отклонить',
    ...allowed,
  ]);
});

const ONLY_THIS_TIME = 'Разрешение действует только на этот раз и не меняет рабочую папку чата.';
/**
 * Both paths are the same unless `more`, spread last, replaces one. Only then does the dialog tell
 * where the file really leads.
 */
const outside = (path: string, deed: PermissionRequest['deed'], more: Partial<PermissionRequest> = {}) =>
  ({ kind: 'external_directory', outside: true, path, resolvedPath: path, deed, ...more }) as const;
/**
 * Puts a case's own words between the title and opening sentence and the closing sentence that
 * these dialogs share.
 */
const needed = (lines: string) =>
  `Файл вне рабочей папкиАссистенту нужен файл, к которому у этого чата нет доступа${lines}${ONLY_THIS_TIME}`;

// Each row has the fields and the whole text that they must give. `constructor` is a name that
// plain objects inherit; the action words lie in a `Map`, so it finds none and falls back to
// «выполнить действие». In the case of `/srv/отчёт`, three line breaks in the real path must show
// as three `[U+000A]`.
test.each<[Partial<PermissionRequest>, string]>([
  [{ kind: 'constructor' }, 'Разрешить действие?Ассистент хочет выполнить действиев папке /chat'],
  [{ kind: 'hub_spreadsheet_edit_confirmed' }, 'Разрешить действие?Ассистент хочет заменить данные в книге Excel'],
  [
    outside('/srv/a.md', 'read'),
    needed('a.md/srv/a.mdЕсли разрешить, ассистент прочитает файл. Сам файл не изменится.'),
  ],
  [
    outside('/srv/a.md', 'replace'),
    needed('a.md/srv/a.mdЕсли разрешить, ассистент заменит файл целиком. Всё, что в нём есть сейчас, пропадёт.'),
  ],
  [
    outside('/srv/a.md', null),
    needed('a.md/srv/a.mdЕсли разрешить, файл может быть изменён: что именно сделает ассистент, узнать не удалось.'),
  ],
  [
    outside('/srv/отчёт\u202efdp.sh', 'create', { resolvedPath: `/${'\n'.repeat(3)}/real.sh` }),
    needed(
      'отчёт[U+202E]fdp.sh/srv/отчёт[U+202E]fdp.shНа самом деле ведёт сюда:real.sh/[U+000A][U+000A][U+000A]/real.shЕсли разрешить, ассистент создаст новый файл. Сейчас такого файла нет.',
    ),
  ],
  [
    { kind: 'write', path: '/work/.mcp.json', deed: 'change', guards: new Set(['started-later']) },
    'Разрешить действие?Ассистент хочет изменить файл.mcp.json/work/.mcp.jsonЕсли разрешить, ассистент изменит часть файла. Остальное в нём останется как есть.Это не просто документ: другие программы сами находят такие файлы и выполняют команды из них.',
  ],
  [
    { kind: 'doom_loop', detail: 'read', repeatedCall: { tool: 'read', input: { filePath: '/srv/a.md' } } },
    'Разрешить действие?Ассистент хочет снова выполнить то же самое действиеЧитаю «a.md»{\n  "filePath": "/srv/a.md"\n}',
  ],
  [
    {
      kind: 'doom_loop',
      detail: 'orvanta_call_tool',
      connectorCall: CALL,
      connectorAsk: { ...VERDICT, arguments: { to: 'a' } },
    },
    'Разрешить действие?Ассистент хочет снова выполнить то же самое действиеПочта — send{\n  "to": "a"\n}',
  ],
  [
    { kind: 'local_file_upload', localUpload: { name: 'a.csv', localPath: '/chat/a.csv', sizeBytes: 1536 } },
    'Загрузить файл на сервер?Загрузить «a.csv» (1,5 КБ) на сервер, чтобы посчитать по нему?a.csv/chat/a.csvФайл появится в «Файлах». Разрешение действует только на этот файл и только сейчас.',
  ],
])('%j is asked in full', async (request, words) => {
  await ask(request);
  // The comparison is exact, so a sentence that is added or lost fails too.
  expect(dialog.element().textContent?.replace(/Остановить ход.*/, '')).toBe(words);
});

test('while an answer is on its way no other can be given', async () => {
  const { onReply } = await ask({}, true);
  // The DOM's own `click` is used because `userEvent.click` would wait for a button to become
  // enabled.
  for (const each of dialog.getByRole('button').elements()) (each as HTMLElement).click();
  expect(onReply).not.toHaveBeenCalled();
});

/**
 * It lives outside React so that the test can bring up or take away a request between two key
 * presses.
 */
const asked = createObservable<{ readonly id: string | null }>({ id: null });

function AskedInTurn({ onReply }: { readonly onReply: () => void }) {
  const id = useSelected(asked, (state) => state.id);
  // One spy serves all three answers, so a key that gives any of them is noticed.
  const answers = { onReply, onAlways: onReply, onStop: onReply };
  return id && <PermissionDialog request={{ ...REQUEST, id }} directory="" busy={false} {...answers} />;
}

test('keys that are meant for the message answer nothing, and none of its letters is lost', async () => {
  const onReply = vi.fn(() => asked.set({ id: 'second' }));
  // No request waits yet, so the first letters go to the message field.
  await openThread([], { decision: <AskedInTurn onReply={onReply} /> });
  await userEvent.keyboard('Dear');
  asked.set({ id: 'first' });
  await userEvent.keyboard(' Anna');
  await expect.element(dialog).toHaveFocus();
  // The dialog has the focus by now, yet letters, comma and spaces must reach the message, while
  // Enter neither answers nor sends it.
  await userEvent.keyboard(', hello{Enter} ');
  await expect.element(messageField).toHaveValue('Dear Anna, hello ');
  expect(onReply).not.toHaveBeenCalled();

  // Tab moves on to a button, where Enter does count. The answer brings up the second request.
  await userEvent.keyboard('{Tab}{Tab}{Enter}');
  await expect.element(dialog).toHaveFocus();
  // The new dialog holds the focus itself, not one of its buttons, so a repeated Enter leaves the
  // count at one.
  await userEvent.keyboard('{Enter}');
  expect(onReply).toHaveBeenCalledOnce();

  // With no request left the dialog goes away and gives the focus back to the message field.
  asked.set({ id: null });
  await expect.element(messageField).toHaveFocus();
  await userEvent.keyboard('again');
  await expect.element(messageField).toHaveValue('Dear Anna, hello again');
});
