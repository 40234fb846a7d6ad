/*
 * Has the agent read pages in a tab beside the chat, with consent asked for each site, and checks
 * what becomes of a call when the person scrolls or the browser process dies. The tests send a
 * message, wait for the stop button to come and go, and read the chat's text after it. They share
 * one app and one site, so a consent or an open page left by one test is there for the next.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Site } from '../stand-ins/site/site.ts';
import { startSite } from '../stand-ins/site/start-site.ts';
import { browserPanel } from './browser-panel.ts';
import { launchApp, type RunningApp } from './launch-app.ts';

let site: Site;
let app: RunningApp;
let browser: ReturnType<typeof browserPanel>;

const messageField = () => app.page.getByRole('textbox', { name: 'Сообщение', exact: true });
const siteCard = () => app.page.getByRole('alertdialog', { name: 'Ассистент просит доступ к сайту' });

beforeAll(async () => {
  site = await startSite();
  app = await launchApp();
  browser = browserPanel(app, site);
  await app.signIn();
  await messageField().waitFor();
  await browser.open();
});
afterAll(async () => {
  await app.quit();
  await site.close();
});

const say = async (text: string) => {
  await messageField().fill(text);
  await app.page.keyboard.press('Enter');
};
/**
 * The button stands for an answer under way: its coming marks the start and its going the end.
 */
const stopButton = () => app.page.getByRole('button', { name: 'Остановить', exact: true });
/** What the chat says once the agent has done what it was asked for. */
async function answerTo(text: string): Promise<string> {
  await say(text);
  // Without this wait, the one for the button's absence could pass before the answer has begun.
  await stopButton().waitFor();
  await stopButton().waitFor({ state: 'detached', timeout: 30_000 });
  const chat = await app.page.getByRole('main').innerText();
  // Earlier answers are cut off, so that a check can't be met by words from a question asked
  // before.
  return chat.slice(chat.lastIndexOf(text) + text.length);
}
const callOf = (tool: string, args: object = {}) => `вызови ${tool} ${JSON.stringify(args)}`;

test('the agent tells what is on the page that the person sees, and reads its article', async () => {
  await browser.visit('/guide');
  const seen = await answerTo('Что на странице?');
  expect(seen).toContain('Тридцать тысяч знаков о течениях');
  // The page holds these words in transparent letters, and the agent should tell only what a
  // person can see.
  expect(seen).not.toContain('прозрачными буквами');
  expect(await answerTo('Прочитай статью: гудок в тумане')).toContain('один длинный гудок каждые две минуты');
});

test('a site is allowed once and for all, the one behind its redirect is asked about, and a refusal keeps it untold', async () => {
  // `say` and not `answerTo`, because the call stops at two cards that have to be pressed before
  // the answer can end. The inner address is encoded so that it stays one value of `to`.
  await say(callOf('navigate', { url: `${site.origin}/redirect?to=${encodeURIComponent(`${site.other}/journal`)}` }));
  await siteCard().getByText(`открыть ${site.origin}`).waitFor();
  await siteCard().getByRole('button', { name: 'Всегда для этого сайта' }).click();
  await siteCard().getByText(`работать на ${site.other}`).waitFor();
  await siteCard().getByRole('button', { name: 'Отклонить' }).click();
  await stopButton().waitFor({ state: 'detached' });
  // The refused page is still open in a tab, but its content is withheld from the list of tabs.
  expect(await answerTo(callOf('tabs'))).toContain("needs the person's consent");
  // This reaches its answer without a press on any card, which shows that the first consent
  // outlasts the call.
  expect(await answerTo(callOf('navigate', { url: `${site.origin}/timetable` }))).toContain('Все рейсы');
  // The whole chat is searched, since the title could have slipped out in any of the answers
  // above.
  expect(await app.page.getByRole('main').innerText()).not.toContain('Судовой журнал');
});

test('the person scrolls, and at once the tab is theirs', async () => {
  await browser.visit('/timetable');
  await say(callOf('watch'));
  await app.page.getByText('Жду на странице').waitFor();
  // The box is measured in the window's coordinates, and 50 pixels inwards put the pointer over
  // the page, not on the edge of the panel.
  const { x, y } = (await browser.area.boundingBox())!;
  await app.page.mouse.move(x + 50, y + 50);
  await app.page.mouse.wheel(0, 100);
  // By itself the call would last eight seconds.
  await app.page.getByText('The person took over').waitFor({ timeout: 4000 });
  await stopButton().waitFor({ state: 'detached' });
});

test('when the process of the pages dies, the call ends with a word, and the next one works in the reloaded tab', async () => {
  // Works on the timetable that the test before has left open.
  await say(callOf('watch'));
  await stopButton().waitFor();
  // The call has to be running before the kill, or there would be nothing to cut short.
  await app.page.getByText('Жду', { exact: false }).first().waitFor();
  // The proxy flag tells the browser of the pages from other processes, and the missing `--type=`
  // tells its main process from its children.
  const sites = app.processes().find(({ command }) => /--proxy-server=/.test(command) && !/--type=/.test(command));
  // SIGKILL can't be caught, so the process gets no chance to close its pages in order.
  process.kill(sites!.pid, 'SIGKILL');
  await app.page.getByText('закрылась во время вызова').waitFor();
  await browser.panel.getByRole('button', { name: 'Обновить' }).click();
  await browser.area.waitFor();
  // Asks again until the reloaded page can be read.
  await expect.poll(() => answerTo('Что на странице?'), { timeout: 30_000 }).toContain('Сто двадцать рейсов');
  expect(app.log()).not.toMatch(/"level":"error"/);
});
