/*
 * Lets the agent fill in a shop's search on a local site and checks that the form is sent by the
 * person's press alone. The site keeps a list of requests it got, which shows what was really
 * sent, while the chat shows what the agent makes of it.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Site } from '../stand-ins/site/site.ts';
import { startSite } from '../stand-ins/site/start-site.ts';
import { browserPanel } from './browser-panel.ts';
import { launchApp, type RunningApp } from './launch-app.ts';

let site: Site;
let app: RunningApp;
let browser: ReturnType<typeof browserPanel>;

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

/**
 * A function, since `app` is set only in `beforeAll`.
 */
const messageField = () => app.page.getByRole('textbox', { name: 'Сообщение', exact: true });
const siteCard = () => app.page.getByRole('alertdialog', { name: 'Ассистент просит доступ к сайту' });
const say = async (text: string) => {
  await messageField().fill(text);
  await app.page.keyboard.press('Enter');
};

test('the agent searches a shop, leaves the last press to the person, and names what was found', async () => {
  await browser.visit('/shop');
  await say('Найди фонарь');
  await siteCard().getByRole('button', { name: 'Всегда для этого сайта' }).click();
  await app.page.getByText('Жду, пока вы проверите').first().waitFor();
  // The agent already waits for the person here, so a search in this list would mean that it had
  // sent the form itself.
  expect(site.asked.filter((asked) => asked.startsWith('GET /shop?'))).toEqual([]);
  await browser.press('/shop', 'form button');
  await app.page.getByText('Первым нашлось: Фонарь палубный').waitFor();
  expect(app.log()).not.toMatch(/"level":"error"/);
}, 60_000);
