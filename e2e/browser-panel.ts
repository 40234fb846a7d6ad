import type { Site } from '../stand-ins/site/site.ts';
import type { RunningApp } from './launch-app.ts';

/** The browser beside the chat, used as a person does. What happens in its pages is told by the site that they are from. */
export function browserPanel({ page }: RunningApp, site: Site) {
  const panel = page.getByRole('complementary', { name: 'Браузер' });
  const address = panel.getByLabel('Адрес сайта');
  /** The page, as the person sees it. */
  const area = panel.getByRole('application');

  /** The middle of an element, in pixels of the interface, once it rests there. */
  const placeOf = async (path: string, selector: string, frame?: string): Promise<[number, number]> => {
    await site.ask(path, bringIntoView, selector);
    const look = async (): Promise<[number, number]> => {
      const outer = frame ? await site.ask(frame, cornerOfFrame, path) : [0, 0];
      const inner = await site.ask(path, middleOf, selector);
      const box = (await area.boundingBox())!;
      return [box.x + outer[0]! + inner[0]!, box.y + outer[1]! + inner[1]!];
    };
    for (let place = await look(); ; ) {
      // A frame of another site moves the page around it a little later.
      await page.waitForTimeout(50);
      const next = await look();
      if (String(next) === String(place)) return place;
      place = next;
    }
  };

  /** Into the address bar. */
  const type = async (text: string) => {
    await address.fill(text);
    await page.keyboard.press('Enter');
  };

  return {
    panel,
    address,
    area,
    /** What each is called, in their order. */
    tabs: () =>
      panel
        .getByRole('navigation', { name: 'Вкладки чата' })
        .locator('button[title]')
        .evaluateAll((buttons) => buttons.map((button) => button.getAttribute('aria-label') ?? '')),
    newTab: () => panel.getByRole('button', { name: 'Новая вкладка', exact: true }).last().click(),
    open: () => page.getByRole('button', { name: 'Открыть браузер' }).click(),
    type,
    /** Opens a page of the site, and waits until it stands there. */
    async visit(path: string, origin = site.origin) {
      const arrived = site.arrival(path.replace(/\?.*/, ''));
      await type(origin + path);
      await arrived;
    },
    placeOf,
    /** `frame` is the page around it. */
    async press(path: string, selector: string, frame?: string) {
      await page.mouse.click(...(await placeOf(path, selector, frame)));
    },
    /** What the page says to the person. */
    said: (path: string) => site.ask(path, () => document.querySelector('output')?.textContent ?? ''),
  };
}

async function bringIntoView(selector: string): Promise<void> {
  if (document.readyState !== 'complete') await new Promise((loaded) => addEventListener('load', loaded));
  await document.fonts.ready;
  document.querySelector(selector)?.scrollIntoView({ block: 'center', behavior: 'instant' });
}

function middleOf(selector: string): [number, number] {
  const box = document.querySelector(selector)?.getBoundingClientRect();
  if (!box) throw new Error(`There is no ${selector}`);
  return [box.x + box.width / 2, box.y + box.height / 2];
}

function cornerOfFrame(path: string): [number, number] {
  const frame = [...document.querySelectorAll('iframe')].find(({ src }) => src.endsWith(path));
  if (!frame) throw new Error(`There is no frame ${path}`);
  const { x, y } = frame.getBoundingClientRect();
  return [x + frame.clientLeft, y + frame.clientTop];
}
