import { readFile } from 'node:fs/promises';
import type { BoxReply } from '../../../shared/box-reply.ts';
import type { CatalogModel } from '../../../shared/catalog-model.ts';
import type { ChatResult } from '../../../shared/chat-result.ts';
import { jsonObjectIn } from '../../../shared/json-object-in.ts';
import { success } from '../../../shared/result.ts';
import { writeFileAtomicAsync } from '../../data-folder/private-files.ts';
import { isServerAway } from '../../server/server-away.ts';
import { readCatalogModels } from './catalog.ts';

/** The server's models, as an engine is started with them; kept for a start that finds the server away. */
export interface StartModels {
  readonly models: readonly CatalogModel[];
  /** They are those of an earlier start. */
  readonly areKept: boolean;
}

export async function readStartModels(
  readCatalog: () => Promise<BoxReply>,
  kept: readonly CatalogModel[] | null,
): Promise<ChatResult<StartModels>> {
  const reply = await readCatalog();
  if (kept && isServerAway(reply)) return success({ models: kept, areKept: true });
  const catalog = await readCatalogModels(async () => reply);
  return catalog.ok ? success({ models: catalog.value, areKept: false }) : catalog;
}

/** Null when there are none, or none that can be read: then a start waits for the server. */
export async function readKeptModels(file: string): Promise<readonly CatalogModel[] | null> {
  const body = jsonObjectIn(await readFile(file, 'utf8').catch(() => ''));
  const catalog = await readCatalogModels(async () => ({ outcome: 'response', status: 200, body }));
  return catalog.ok && catalog.value.length > 0 ? catalog.value : null;
}

export function keepModels(file: string, models: readonly CatalogModel[]): Promise<void> {
  return writeFileAtomicAsync(file, JSON.stringify({ models }));
}
