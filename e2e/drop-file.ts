import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { RunningApp } from './launch-app.ts';

/** As the system does when a person lets go of a file over the chat. */
export async function dropFile({ page, home }: RunningApp, name: string, content: Uint8Array): Promise<void> {
  const path = join(home, name);
  writeFileSync(path, content);
  const system = await page.context().newCDPSession(page);
  const { x, y, width, height } = (await page.getByRole('main').boundingBox())!;
  const data = { items: [], files: [path], dragOperationsMask: 1 };
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    await system.send('Input.dispatchDragEvent', { type, x: x + width / 2, y: y + height / 2, data });
  }
}
