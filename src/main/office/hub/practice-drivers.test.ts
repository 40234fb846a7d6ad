/*
 * Runs a practice driver against real listeners and follows it through refusal, connection,
 * restart and closing. The listeners are started one after another on the same folder and
 * registry, while the application stays open throughout. What the registry shows tells when the
 * driver has come or gone; after that, requests go through the channel of the located document.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { createApplication } from '../../../../stand-ins/drivers/application.ts';
import type { DriverKind } from '../../../../stand-ins/drivers/driver-kind.ts';
import { HUB_POLICY } from '../../../contract/document-driver.ts';
import { temporaryFolder } from '../../engine/test-engine.ts';
import { createDocumentRegistry } from './document-registry.ts';
import { startDriverListener } from './driver-listener.ts';

/** Files that are read as they are. */
const NOTEPAD: DriverKind = {
  type: 'Notepad',
  profile: 'document',
  capabilities: [],
  extension: '.txt',
  // The answer repeats method and path, which shows that the request reached the right document.
  open: async (path) => ({ person: {}, answer: async (method) => `${method} of ${path}` }),
};

test('a practice driver waits for the program, comes back after its restart, and says what keeps it from answering', async () => {
  const folder = temporaryFolder();
  const path = join(folder, 'заметка.txt');
  writeFileSync(path, '');
  const said: string[] = [];
  const notepad = createApplication({ kind: NOTEPAD, version: '1', folder, say: (line) => said.push(line) });
  onTestFinished(notepad.quit);
  const key = await notepad.open(path);

  const registry = createDocumentRegistry(HUB_POLICY);
  const start = (hubVersion: string) => startDriverListener({ registry, folder: join(folder, 'hub'), hubVersion });
  const documents = () => registry.snapshot().documents.map(({ title, active }) => ({ title, active }));
  const shown = [{ title: 'заметка.txt', active: true }];

  // The application has version 1, so a hub of version 2 refuses it and the reason must reach
  // `said`.
  const updated = await start('2');
  await expect.poll(() => said).toEqual([expect.stringContaining('Notepad was refused: The add-in is version 1')]);
  await updated.close();
  const first = await start('1');
  // Nothing here tells the driver to connect again; it has to try by itself, hence the longer
  // wait.
  await expect.poll(documents, { timeout: 3000 }).toEqual(shown);
  await first.close();
  await expect.poll(documents).toEqual([]);
  const second = await start('1');
  onTestFinished(second.close);
  await expect.poll(documents, { timeout: 3000 }).toEqual(shown);

  // Located only after the last restart, so that the channel belongs to the connection that is
  // alive.
  const { channel } = registry.locate(registry.snapshot().documents[0]!.documentId)!;
  const read = () => channel.request('document.read', { key }, 3000);
  expect(await read()).toBe(`document.read of ${path}`);
  notepad.showDialog('Печать');
  await expect(read()).rejects.toMatchObject({ code: -32_010, data: { title: 'Печать' } });
  notepad.showDialog(null);
  expect(await read()).toBe(`document.read of ${path}`);
  await notepad.close(key);
  // The channel taken before the closing is used again: the request is refused with the JSON-RPC
  // code for invalid params.
  await expect(read()).rejects.toMatchObject({ code: -32_602 });
  await expect.poll(documents).toEqual([]);
});
