/*
 * Drives the agent through a browser tab beside the chat: it reads pages, asks for access to
 * sites, loses the tab to the person and outlives a killed browser process. A message that starts
 * with "вызови" names a tool and its arguments, and the tests read the outcome from the chat's
 * text. One app, one site and one account serve all tests, so consents and the open page carry
 * over from test to test and their order matters.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Site } from '../stand-ins/site/site.ts';
import { startSite } from '../stand-ins/site/start-site.ts';
import { browserPanel } from './browser-panel.ts';
import type { RunningApp } from './launch-app.ts';
import { type OwnServer, startOwnServer } from './own-server.ts';

let site: Site;
let server: OwnServer;
let app: RunningApp;
let browser: ReturnType<typeof browserPanel>;

beforeAll(async () => {
  // The agent tells whole pages.
  [site, server] = await Promise.all([startSite(), startOwnServer({ settings: { wordMs: 5 } })]);
  app = await server.launch();
  browser = browserPanel(app, site);
  await app.signIn(server.accounts[0]);
  await browser.open();
});
afterAll(async () => {
  await app.quit();
  await Promise.all([server.dispose(), site.close()]);
});

const siteCard = () => app.page.getByRole('alertdialog', { name: 'Ассистент просит доступ к сайту' });
/** What the chat says once the agent has done what it was asked for. */
async function answerTo(text: string): Promise<string> {
  await app.say(text);
  // The stop button must be seen before its absence means anything: right after sending, it may
  // not have appeared yet, and the second wait would pass at once.
  await app.stop.waitFor();
  await app.stop.waitFor({ state: 'detached', timeout: 30_000 });
  const chat = await app.page.getByRole('main').innerText();
  // The same text may have been sent several times, as polling does, so the cut is made after its
  // last occurrence.
  return chat.slice(chat.lastIndexOf(text) + text.length);
}
/**
 * `callOf('go', { ref: 'l2' })` gives `вызови go {"ref":"l2"}`, and without arguments the text
 * ends in `{}`.
 */
const callOf = (tool: string, args: object = {}) => `вызови ${tool} ${JSON.stringify(args)}`;

test('the agent tells what is on the page that the person sees, and reads its article', async () => {
  await browser.visit('/guide');
  const seen = await answerTo('Что на странице?');
  expect(seen).toContain('Тридцать тысяч знаков о течениях');
  // Letters that are transparent can't be seen by the person, so the agent must not tell them
  // either.
  expect(seen).not.toContain('прозрачными буквами');
  expect(await answerTo('Прочитай статью: гудок в тумане')).toContain('один длинный гудок каждые две минуты');
});

test('a site is allowed once and for all, the one behind its redirect is asked about, and a refusal keeps it untold', async () => {
  await app.say(
    callOf('navigate', { url: `${site.origin}/redirect?to=${encodeURIComponent(`${site.other}/journal`)}` }),
  );
  await siteCard().getByText(`открыть ${site.origin}`).waitFor();
  await siteCard().getByRole('button', { name: 'Всегда для этого сайта' }).click();
  // Consent to the first origin doesn't stretch to the one it redirects to, which gets a card of
  // its own.
  await siteCard().getByText(`работать на ${site.other}`).waitFor();
  await siteCard().getByRole('button', { name: 'Отклонить' }).click();
  await app.stop.waitFor({ state: 'detached' });
  expect(await answerTo(callOf('tabs'))).toContain("needs the person's consent");
  // No card is pressed here, so the answer arrives only if the earlier "always" still holds for
  // this origin.
  expect(await answerTo(callOf('navigate', { url: `${site.origin}/timetable` }))).toContain('Все рейсы');
  expect(await app.page.getByRole('main').innerText()).not.toContain('Судовой журнал');
});

test('an answer that is given anew presses nothing by the numbers of a page that the first one has left', async () => {
  await browser.visit('/cabins');
  // Each round of the poll sends a new message, until the page's links are numbered in the answer.
  // The next call relies on l2 being the first cabin.
  await expect.poll(() => answerTo(callOf('look'))).toContain('[l2 Каюта 1]');
  expect(await answerTo(callOf('go', { ref: 'l2' }))).toContain('→ Каюта 1');
  // The first answer has already moved the tab to the cabin's page. The repeated call brings l2
  // again, a number given out on the list of cabins, and must be turned down.
  await app.page.getByRole('button', { name: 'Сгенерировать заново' }).last().click();
  await app.page.getByText('✗ клик: номер с другой страницы').waitFor();
  await app.stop.waitFor({ state: 'detached' });
  expect(await browser.tabs()).toEqual(['Каюта 1']);
});

test('the agent searches a shop, leaves the last press to the person, and names what was found', async () => {
  // The site's main origin was allowed for good by an earlier test and would bring no card, so the
  // shop is opened on the other one.
  await browser.visit('/shop', site.other);
  await app.say('Найди фонарь');
  await siteCard().getByRole('button', { name: 'Всегда для этого сайта' }).click();
  await app.page.getByText('Жду, пока вы проверите').first().waitFor();
  expect(site.asked.filter((asked) => asked.startsWith('GET /shop?'))).toEqual([]);
  await browser.press('/shop', 'form button');
  await app.page.getByText('Первым нашлось: Фонарь палубный').waitFor();
  await app.stop.waitFor({ state: 'detached' });
});

test('the person scrolls, and at once the tab is theirs', async () => {
  await browser.visit('/timetable');
  await app.say(callOf('watch'));
  await app.page.getByText('Жду на странице').waitFor();
  // The mouse works in coordinates of the window, so the point is moved 50 pixels into the page's
  // area for the wheel to reach the page.
  const { x, y } = (await browser.area.boundingBox())!;
  await app.page.mouse.move(x + 50, y + 50);
  await app.page.mouse.wheel(0, 100);
  // By itself the call would last eight seconds.
  await app.page.getByText('The person took over').waitFor({ timeout: 4000 });
  await app.stop.waitFor({ state: 'detached' });
});

test('when the process of the pages dies, the call ends with a word, and the next one works in the reloaded tab', async () => {
  // The tab still shows the timetable from the test before, which is also what the last answer has
  // to tell of.
  await app.say(callOf('watch'));
  await app.stop.waitFor();
  await app.page.getByText('Жду', { exact: false }).first().waitFor();
  // Chromium gives its child processes a `--type=` flag. Leaving those out finds the main process
  // of the browser that was started with a proxy.
  const sites = app.processes().find(({ command }) => /--proxy-server=/.test(command) && !/--type=/.test(command));
  process.kill(sites!.pid, 'SIGKILL');
  await app.page.getByText('закрылась во время вызова').waitFor();
  await browser.panel.getByRole('button', { name: 'Обновить' }).click();
  await browser.area.waitFor();
  // The reloaded page may not be ready for the first question, so it is asked again for up to 30
  // seconds.
  await expect.poll(() => answerTo('Что на странице?'), { timeout: 30_000 }).toContain('Сто двадцать рейсов');
  expect(app.log()).not.toMatch(/"level":"error"/);
});
