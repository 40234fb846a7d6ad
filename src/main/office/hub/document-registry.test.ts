/*
 * Checks the registry's bookkeeping with no socket: drivers are attached by hand, and their
 * channel answers null. The first test follows one document through renaming, closing and
 * detaching, and the second passes reading marks between edits that compete.
 */
import { expect, test } from 'vitest';
import { HUB_POLICY } from '../../../contract/document-driver.ts';
import { createDocumentRegistry } from './document-registry.ts';

const WORD = { type: 'Word', version: '1', profile: 'document', capabilities: [] } as const;
const SILENT = { request: async () => null };
const document = (key: string, active = false) => ({ key, title: key, path: null, active });

test('a document keeps its id and its reading when its driver tells of it again', () => {
  const registry = createDocumentRegistry(HUB_POLICY);
  const driver = registry.attach(WORD, SILENT);
  const id = registry.open(driver, document('a', true));
  const mark = registry.readMark(id);
  // The second telling has active false, yet the snapshot below still shows the document as
  // active: open can set the active document but doesn't unset it.
  expect(registry.open(driver, { ...document('a'), title: 'Новое имя' })).toBe(id);
  expect(registry.readMark(id)).toBe(mark);
  expect(registry.snapshot()).toMatchObject({
    activeDocumentId: id,
    documents: [{ title: 'Новое имя', active: true }],
  });

  // An unknown key is ignored, so the active document stays as it was.
  registry.activate(driver, 'gone');
  expect(registry.snapshot().activeDocumentId).toBe(id);
  registry.close(driver, 'a');
  expect(registry.snapshot()).toMatchObject({ activeDocumentId: null, documents: [] });
  // The key is the same, but closing dropped the entry, so this is doc-2 with a mark of its own.
  expect(registry.open(driver, document('a'))).not.toBe(id);
  registry.detach(driver);
  expect(registry.locate('doc-2')).toBeNull();
  expect(registry.attach(WORD, SILENT)).not.toBe(driver);
  expect(() => registry.open(driver, document('a'))).toThrow(`Unknown driver ${driver}`);
});

test('of two edits built from one reading only the first goes ahead, until it turns out to have changed nothing', () => {
  const registry = createDocumentRegistry(HUB_POLICY);
  const id = registry.open(registry.attach(WORD, SILENT), document('a'));
  const mark = registry.readMark(id)!;
  const first = registry.beginEdit(id, mark);
  expect(registry.beginEdit(id, mark)).toBeNull();
  first?.unchanged();
  const again = registry.beginEdit(id, mark);
  const later = registry.beginEdit(id, registry.readMark(id)!);
  // By now the later edit has set its own mark, so this call must not bring the first one back.
  again?.unchanged();
  expect(registry.readMark(id)).not.toBe(mark);
  later?.unchanged();
  expect(registry.beginEdit('doc-9', mark)).toBeNull();
});
