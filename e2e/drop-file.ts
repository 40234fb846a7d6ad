import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator } from 'playwright';
import type { RunningApp } from './launch-app.ts';

/** As the system does when a person lets go of a file over the chat. */
export async function dropFile(app: RunningApp, name: string, content: Uint8Array): Promise<void> {
  const path = join(app.home, name);
  writeFileSync(path, content);
  await dropPaths(app, app.page.getByRole('main'), [path]);
}

/** The same with files and folders that are there, over any part of the page. */
export async function dropPaths({ page }: RunningApp, target: Locator, files: string[]): Promise<void> {
  const system = await page.context().newCDPSession(page);
  const { x, y, width, height } = (await target.boundingBox())!;
  const data = { items: [], files, dragOperationsMask: 1 };
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    await system.send('Input.dispatchDragEvent', { type, x: x + width / 2, y: y + height / 2, data });
  }
}
