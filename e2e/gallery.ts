import type { Page } from 'playwright';
import type { Bridge } from '../src/bridge/bridge.ts';

declare const orvanta: Bridge;

/** The practice server's dashboard with every type of chart, as a signed-in page gets it. */
export async function readGallery(page: Page) {
  await page.getByRole('textbox', { name: 'Сообщение', exact: true }).waitFor();
  return page.evaluate(async () => {
    const saved = await orvanta.chat.artifacts(200);
    const found = saved.ok ? saved.value.find(({ title }) => title === 'Все виды графиков') : undefined;
    const head = await orvanta.chat.artifactHead(found?.id ?? '');
    if (!found || !head.ok) throw new Error('The practice server has no gallery');
    return { artifactId: found.id, version: found.headVersion, spec: head.value.version.spec as object };
  });
}
