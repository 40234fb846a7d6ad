import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { HUB_POLICY } from '../src/contract/document-driver.ts';
import { createDocumentRegistry } from '../src/main/office/hub/document-registry.ts';
import { startDriverListener } from '../src/main/office/hub/driver-listener.ts';
import { WORD_TOOLSET } from '../src/main/office/word/word-tools.ts';
import { createApplication } from '../stand-ins/drivers/application.ts';
import { openParts } from '../stand-ins/drivers/files/package-parts.ts';
import { word } from '../stand-ins/drivers/word/word.ts';
import { type Figure, medianAndSpread } from './figure.ts';

const SAMPLE = join(import.meta.dirname, '../stand-ins/drivers/samples/Договор.docx');
const PARAGRAPHS = 2000;
const ROUNDS = 30;
const WARM_UP_ROUNDS = 10;
const VERSION = '1.0.0';

/**
 * A reading of a long document by the agent's tool, as a ratio to what the Word driver alone takes for it. Each time somebody
 * has just saved the document, so that the driver takes it from the file.
 */
export async function benchReadDocument(): Promise<Figure[]> {
  const folder = await mkdtemp(join(tmpdir(), 'orvanta-bench-'));
  const path = join(folder, 'Договор.docx');
  // They differ by one paragraph, so each save really changes the file.
  const versions = [await longDocument(PARAGRAPHS), await longDocument(PARAGRAPHS + 1)] as const;
  let saved = 0;
  // Takes the versions in turn. The save before the rounds is number 1, so in each round the
  // driver alone reads the one with 2,000 added paragraphs and the tool the one with 2,001.
  const save = () => {
    saved += 1;
    return writeFile(path, versions[saved % 2 === 0 ? 0 : 1]);
  };
  await save();

  const registry = createDocumentRegistry(HUB_POLICY);
  const listener = await startDriverListener({ registry, folder: join(folder, 'hub'), hubVersion: VERSION });
  const editor = createApplication({ kind: word, version: VERSION, folder, say: () => {} });
  try {
    const key = await editor.open(path);
    // The document gets into the registry some time after it was opened, so this looks again every
    // 10 ms.
    while (!registry.locate('doc-1')) await new Promise((resolve) => setTimeout(resolve, 10));
    const asked = { strategy: 'text', layer: 'approved', maxChars: 60_000 };
    const ratios: number[] = [];
    for (let round = -WARM_UP_ROUNDS; round < ROUNDS; round += 1) {
      await save();
      const alone = await time(() =>
        editor.use(key, (document) => document.answer('document.read', { key, ...asked })),
      );
      // Saved again, or the tool would profit from what the driver has just read. Saving stays
      // outside the measured time.
      await save();
      const whole = await time(() =>
        WORD_TOOLSET.answer('document_read', { documentId: 'doc-1', ...asked }, { registry }),
      );
      if (round >= 0) ratios.push(whole / alone);
    }
    return [{ name: 'document_read / the driver alone', ...medianAndSpread(ratios) }];
  } finally {
    // Also runs when a round fails. The editor leaves before its listener closes, and the folder
    // goes last because the hub's own folder is inside it.
    await editor.quit();
    await listener.close();
    await rm(folder, { recursive: true, force: true });
  }
}

/** The sample with one of its paragraphs over and over. */
async function longDocument(paragraphs: number): Promise<Buffer> {
  const main = 'word/document.xml';
  const parts = await openParts(await readFile(SAMPLE), main);
  const paragraph = [...parts.xml(main).descendants('w:p')].at(-1);
  // The copies follow the original, which stays, so the sample grows by exactly the number asked
  // for.
  paragraph?.after(...Array.from({ length: paragraphs }, () => paragraph.clone()));
  return parts.toBytes();
}

async function time(work: () => Promise<unknown>): Promise<number> {
  const started = performance.now();
  await work();
  return performance.now() - started;
}
