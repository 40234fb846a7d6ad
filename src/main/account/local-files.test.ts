/*
 * Calls the add-picture tool as the agent would, with real files in temporary folders and a fake
 * PowerPoint behind a real document registry. What the tool answers is checked against what
 * reaches the fake driver: a picture that is allowed arrives there as an edit, and a refused one
 * must leave no trace. The cases differ in where the file lies, what it is called and whether the
 * chat has a folder of the person's.
 */
import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { expect, test } from 'vitest';
import { HUB_POLICY } from '../../contract/document-driver.ts';
import type { JsonObject } from '../../contract/json-object.ts';
import { refusal } from '../../shared/result.ts';
import { appPlaces, thisPerson } from '../engine/paths/app-places.ts';
import { temporaryFolder } from '../engine/test-engine.ts';
import { engineDirectories } from '../engine/workspace/engine-directories.ts';
import { createDocumentRegistry } from '../office/hub/document-registry.ts';
import { createLocalFileTools } from './local-files.ts';

const PLACED = { documentId: 'doc-1', slideId: 256, left: 10, top: 20, undoLabel: 'логотип' };

/** An open presentation, and a chat with a person's folder, or without one. */
function openChat(hasFolder = true) {
  const [data, folder] = [temporaryFolder(), temporaryFolder()];
  const engine = engineDirectories(join(data, 'engine'));
  const sandbox = join(engine.chats, 'chat');
  mkdirSync(sandbox, { recursive: true });
  const registry = createDocumentRegistry(HUB_POLICY);
  const edits: unknown[] = [];
  const driver = registry.attach(
    { type: 'PowerPoint', version: '1', profile: 'presentation', capabilities: ['presentation.edit'] },
    {
      // Records each edit and reports it as applied with shape 7, so edits holds just what got
      // past the checks, and the 7 can be looked for in the tool's answer.
      async request(_, params) {
        edits.push(params);
        return { status: 'applied', applied: [{ index: 0, slideId: 256, shapeId: 7 }], oneUndoConfirmed: true };
      },
    },
  );
  registry.open(driver, { key: 'a', title: 'Итоги.pptx', path: null, active: true });
  const { addPicture } = createLocalFileTools({
    folderOf: async () => (hasFolder ? { path: folder, isOwn: false } : { path: sandbox, isOwn: true }),
    places: appPlaces(data, thisPerson(), engine),
    hub: { registry } as Parameters<typeof createLocalFileTools>[0]['hub'],
    // Uploading plays no part in these tests, so its dependencies merely refuse.
    store: async () => refusal('unreachable'),
    link: async () => 'unreachable',
    convert: async () => refusal('server_unreachable'),
    onLinked() {},
  });
  const { signal } = new AbortController();
  // addPicture is optional in the type, but it is there because a hub was given above.
  const add = (args: JsonObject) =>
    addPicture!({ sessionID: 'ses_1', tool: 'presentation_add_picture', directory: '/чат', args, signal });
  return { engine, folder, sandbox, edits, add };
}

const refused = (words: string) => ({ error: expect.stringContaining(words) });

test('a picture of the chat’s folder goes to PowerPoint by its real path, and its receipt to the model', async () => {
  const { folder, edits, add } = openChat();
  writeFileSync(join(folder, 'логотип.png'), 'png');
  expect(await add({ ...PLACED, path: './логотип.png', alt: 'Логотип' })).toEqual({
    output: expect.stringContaining('"shapeId":7'),
  });
  // The driver knows the document by its key, a, so documentId doesn't travel with the operation.
  // The relative path has become an absolute one by then.
  const { documentId: _, undoLabel, ...place } = PLACED;
  const picture = { op: 'add_picture', ...place, alt: 'Логотип', path: join(folder, 'логотип.png') };
  expect(edits).toEqual([{ key: 'a', undoLabel, operations: [picture] }]);
  // The picture is in order here; the refusal comes from a document id that the registry doesn't
  // know.
  expect(await add({ ...PLACED, documentId: 'doc-9', path: 'логотип.png' })).toEqual(refused('document_not_found'));
});

test('what lies elsewhere, among secrets or in the program’s own data never gets on a slide', async () => {
  const { engine, folder, edits, add } = openChat();
  const picture = join(temporaryFolder(), 'чужая.png');
  writeFileSync(picture, 'png');
  // The link lies in the chat's folder but its target doesn't. It has to be refused just like the
  // direct path, which works only if links are resolved before the place is judged.
  symlinkSync(picture, join(folder, 'ссылка.png'));
  for (const path of [picture, 'ссылка.png']) {
    expect(await add({ ...PLACED, path })).toEqual(refused("outside the chat's working folder"));
  }
  // Lying in the working folder isn't enough. The second file merely shares its name with the
  // engine's config file, which lies elsewhere.
  for (const path of ['id_rsa', basename(engine.configFile)]) {
    writeFileSync(join(folder, path), 'ключ');
    expect(await add({ ...PLACED, path })).toEqual(refused('among keys and passwords'));
  }
  // No a.png exists, yet both refusals are about the arguments: a bad slideId or an unknown key is
  // reported ahead of a missing file.
  expect(await add({ ...PLACED, path: 'a.png', slideId: 0 })).toEqual(refused('slideId '));
  expect(await add({ ...PLACED, path: 'a.png', size: 5 })).toEqual(
    refused('Unrecognized key: "size". Nothing was changed.'),
  );
  // None of the six refused calls has reached the driver.
  expect(edits).toEqual([]);
});

test('without a folder of the person, the pictures that the agent has made can be used', async () => {
  // Now folderOf gives the sandbox, marked as the chat's own folder.
  const { sandbox, edits, add } = openChat(false);
  writeFileSync(join(sandbox, 'график.png'), 'png');
  expect(await add({ ...PLACED, path: 'график.png' })).toMatchObject({ output: expect.any(String) });
  expect(edits).toHaveLength(1);
  // One level up lie the sandboxes of other chats, which stay closed to this one.
  expect(await add({ ...PLACED, path: '../другой/график.png' })).toEqual(refused('only files Orvanta made'));
});
