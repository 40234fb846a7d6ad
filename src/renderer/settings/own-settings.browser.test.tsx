/*
 * Drives the settings dialog in a browser against a faked bridge to the main process. Each test
 * hands `openTab` the answers its tab needs, then acts by mouse or keyboard. It checks what is
 * shown, where the focus lands and, in places, what the bridge received. Many answers close over a
 * variable of the test, so a later call can tell something else than the first one did.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { OfficeAddinStatus } from '../../shared/local-applications.ts';
import { refusal, success } from '../../shared/result.ts';
import { main } from '../testing/fake-bridge.ts';
import { messageField } from '../testing/message-field.ts';
import { openApp } from '../testing/open-app.tsx';

const settings = page.getByRole('dialog', { name: 'Настройки' });
/**
 * Exact, since a string would otherwise match a part of a longer name too. Where a name goes on
 * with a status or a date, the tests pass a pattern.
 */
const button = (name: string | RegExp) => settings.getByRole('button', { name, exact: true });

async function openTab(name: string, answers: typeof main.answers) {
  await openApp({ signedIn: true, answers });
  // The focused field shows that the app is up; a shortcut pressed sooner could go unheard.
  await expect.element(messageField).toHaveFocus();
  await userEvent.keyboard('{Control>},{/Control}');
  // Matched by its beginning only, so whatever the button says after the tab's name doesn't
  // matter.
  await userEvent.click(settings.getByRole('button', { name: new RegExp(`^${name}`) }));
}

test('the theme is the stored one, follows the menu, and stays as it was when it can’t be stored', async () => {
  await openTab('Оформление', {
    appTheme: () => 'light',
    // The first store fails on purpose; a working answer takes its place further down.
    appSetTheme: () => {
      throw new Error('The disk is full');
    },
  });
  const choice = (name: string) => settings.getByRole('radiogroup', { name: 'Тема' }).getByRole('radio', { name });
  await expect.element(choice('Светлая')).toBeChecked();
  // Stands for a choice made outside the dialog: the radio has to follow without a click.
  main.push('appThemeChanged', 'dark');
  await expect.element(choice('Тёмная')).toBeChecked();
  // Focused without a click, so the arrow key alone makes the choice. It moves from «Тёмная» to
  // «Светлая», which is why exactly one call with 'light' is expected.
  choice('Тёмная').element().focus();
  await userEvent.keyboard('{ArrowLeft}');
  await expect.poll(() => main.received('appSetTheme')).toEqual(['light']);
  // From here on storing works and gives the theme back, so the next choice can stay checked.
  main.answers.appSetTheme = (theme) => theme;
  await userEvent.click(choice('Системная'));
  await expect.element(choice('Системная')).toBeChecked();
});

/**
 * The message carries the state, so finding «Word: on» later proves that the status after the
 * switch is shown, not the first one.
 */
const office = (state: OfficeAddinStatus['state']) => ({
  state,
  registered: state === 'on',
  message: `Word: ${state}`,
});

test('a program is switched on once, the agent’s tools follow, and a refusal stays beside it', async () => {
  // Reassigned by the switch below, so a status read afterwards agrees with what the switch
  // answered.
  let word = office('off');
  const excel = refusal('Excel занят.');
  await openTab('Приложения', {
    wordStatus: () => word,
    wordSetEnabled: (enabled) => {
      word = office(enabled ? 'on' : 'off');
      return success(word);
    },
    officeStatus: () => office('off'),
    officeSetEnabled: () => excel,
    chatApplySkills: () => success(null),
  });
  await userEvent.click(button('Подключить Excel'));
  await expect.element(settings.getByText(excel.reason)).toBeVisible();
  // A refused switch changes nothing for the agent, so its tools mustn't be applied again.
  expect(main.received('chatApplySkills')).toHaveLength(0);
  await userEvent.click(button('Подключить Word'));
  // The button that was pressed gives way to its opposite, and the keyboard must not lose its
  // place.
  await expect.element(button('Отключить Word')).toHaveFocus();
  await expect.element(settings.getByText('Навыки обновляются…')).toBeVisible();
  // The call comes some time after the notice, hence the longer wait. One switch that worked makes
  // one call; the refused one for Excel adds none.
  await expect.poll(() => main.received('chatApplySkills'), { timeout: 3000 }).toHaveLength(1);

  // Opening the details puts the focus on the way back, so Enter alone returns to the list, and
  // there to the row that was left.
  await userEvent.click(button(/^Word\. Подключён/));
  await expect.element(button('Все приложения')).toHaveFocus();
  await expect.element(settings.getByText('Word: on')).toBeVisible();
  await userEvent.keyboard('{Enter}');
  await expect.element(button(/^Word\. Подключён/)).toHaveFocus();
});

test('a switch whose answer was lost shows what came of it, and a program that says nothing needs help', async () => {
  let word = office('off');
  await openTab('Приложения', {
    wordStatus: () => word,
    // The state changes before the throw: the switch worked and only its answer is missing.
    // «Отключить Word» can then appear only if the status is read anew, and it has to stand beside
    // the error.
    wordSetEnabled: () => {
      word = office('on');
      throw new Error('The answer was lost');
    },
    // A status that can't be read is told for Excel by name, and marked with the sign that help is
    // needed.
    officeStatus: () => {
      throw new Error('No registry');
    },
    chatApplySkills: () => success(null),
  });
  await expect.element(settings.getByRole('img', { name: 'Приложению нужна помощь' })).toBeVisible();
  await expect.element(settings.getByText('Не удалось узнать, подключён ли Excel.')).toBeVisible();
  await userEvent.click(button('Подключить Word'));
  await expect.element(settings.getByText('Не удалось изменить подключение Word.')).toBeVisible();
  await expect.element(button('Отключить Word')).toBeVisible();
});

test('what Blender may do is read before it is switched on', async () => {
  // Replaced at once, as a promise runs its executor synchronously. Calling it later lets the
  // recheck finish.
  let endCheck = () => {};
  const checked = new Promise<void>((resolve) => {
    endCheck = resolve;
  });
  await openTab('Приложения', {
    blenderStatus: () => ({ state: 'off', enabled: false, message: 'Дополнение установлено.', verified: true }),
    // Held open until `endCheck`, so the text shown during the check can be seen before the answer
    // replaces it.
    async blenderRecheck() {
      await checked;
      return { state: 'online_access_needed', enabled: false, message: 'Включите.', verified: true };
    },
  });
  await expect.element(button(/^Blender\. Не подключён/)).toBeVisible();
  // The list offers no switch for Blender. It is found only on the page of details, next to the
  // note on what matters.
  await expect.element(button('Подключить Blender')).not.toBeInTheDocument();
  await userEvent.click(button(/^Blender\. Не подключён/));
  await expect.element(settings.getByRole('note', { name: 'Что важно знать' })).toBeVisible();
  await expect.element(button('Подключить Blender')).toBeVisible();
  // All three steps are done while the add-on is merely off. The recheck then tells that online
  // access is needed, which takes one mark away and leaves two.
  expect(settings.getByRole('img', { name: 'готово' }).elements()).toHaveLength(3);
  await userEvent.click(button('Проверить снова'));
  await expect.element(settings.getByText('Это может занять пару минут…')).toBeVisible();
  endCheck();
  // Polled, because `elements()` looks once and doesn't wait for the page to change.
  await expect.poll(() => settings.getByRole('img', { name: 'готово' }).elements()).toHaveLength(2);
});

test('a site that the agent may use is taken off the list, and the keyboard goes on there', async () => {
  // Taken in order, one for each press: the first removal is refused, then three succeed, one for
  // each site.
  const answers = [refusal('Диск полон.'), success(null), success(null), success(null)];
  await openTab('Браузер', {
    browserAgentSites: () => refusal('Нет связи.'),
    browserForgetAgentSite: () => answers.shift()!,
  });
  await expect.element(settings.getByText('Нет связи.')).toBeVisible();
  // A pushed list takes the place of the failed read, and its message goes too.
  main.push('browserAgentSitesChanged', ['http://archive', 'http://intranet', 'https://example.org']);
  await expect.element(settings.getByText('Нет связи.')).not.toBeInTheDocument();
  await userEvent.click(button('Убрать http://intranet'));
  await expect.element(settings.getByText('Диск полон.')).toBeVisible();
  // The refused site is still listed, so the same button can be pressed again.
  await userEvent.click(button('Убрать http://intranet'));
  // The focus goes to the site after the removed one. An https address is named without its
  // scheme, an http one keeps it.
  await expect.element(button('Убрать example.org')).toHaveFocus();
  await userEvent.keyboard('{Enter}');
  // Nothing follows the last site, so the focus goes back to the one before it.
  await expect.element(button('Убрать http://archive')).toHaveFocus();
  await userEvent.keyboard('{Enter}');
  await expect.element(settings.getByText('Пока нет ни одного')).toBeVisible();
});

test('signing out of the sites is asked for first, and tells when it failed', async () => {
  // The first try is refused and the second succeeds, so one run covers both endings.
  const answers = [refusal('Нет связи с сервером.'), success(null)];
  await openTab('Браузер', {
    browserAgentSites: () => success([]),
    browserSignOutOfSites: () => answers.shift()!,
  });
  // Sought from the page, as the question is a dialog of its own with its own name.
  const confirm = page.getByRole('dialog', { name: 'Выйти из всех сайтов?' }).getByRole('button', { name: 'Выйти' });
  await userEvent.click(button('Выйти из всех сайтов'));
  await userEvent.click(confirm);
  await expect.element(settings.getByRole('alert')).toHaveTextContent('Нет связи с сервером.');
  // The focus is back on the button that asked, so Enter is enough to ask again.
  await expect.element(button('Выйти из всех сайтов')).toHaveFocus();
  await userEvent.keyboard('{Enter}');
  await userEvent.click(confirm);
  await expect.element(settings.getByText('Вы вышли из всех сайтов.')).toBeVisible();
  // The refusal of the first try mustn't stay beside the success of the second.
  await expect.element(settings.getByRole('alert')).not.toBeInTheDocument();
});

test('releases since the last visit are marked, and their dot goes once the history was opened', async () => {
  const note = (version: string) => ({
    version,
    date: '2026-03-05',
    groups: [{ kind: 'new' as const, items: [`Новинка ${version}`] }],
  });
  // As plain text '1.10.0' sorts before '1.9.0', so a comparison of strings would not find the
  // newer release here.
  let seen = '1.9.0';
  await openTab('О программе', {
    appReleaseHistory: () => [note('1.10.0'), note('1.9.0')],
    appLastSeenRelease: () => success(seen),
    // Moves the stored version on, so a later read no longer finds anything new.
    appMarkReleasesSeen: () => {
      seen = '1.10.0';
    },
  });
  await expect.element(settings.getByText('Новинка 1.10.0')).toBeVisible();
  // The label stays on the release itself while the history is open; only the dot, sought on the
  // whole page, has to go.
  await expect.element(button(/^1\.10\.0 ?Новое ?5 марта 2026$/)).toBeVisible();
  await expect.element(button(/^1\.9\.0 ?5 марта 2026$/)).toBeVisible();
  await expect.element(page.getByRole('img', { name: 'Есть новое' })).not.toBeInTheDocument();
});
