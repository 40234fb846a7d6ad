import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { z } from 'zod';
import { MAX_ID_LENGTH } from '../../contract/fields.ts';
import { utf8ByteLength } from '../../contract/utf8.ts';
import { cutText } from '../../shared/cut-text.ts';
import { isSiteName } from '../../shared/site-address.ts';
import { ACCOUNTS_FOLDER } from '../data-folder/account-paths.ts';
import { writeFileAtomic } from '../data-folder/private-files.ts';
import { readBytesIfPresent } from '../data-folder/read-if-present.ts';
import { readStoredJson } from '../data-folder/stored-json.ts';
import { faultKind, type Logger } from '../log/logger.ts';
import { titleWithoutSecrets, urlWithoutSecrets } from './address-secrets.ts';

/** In each account's own folder: the tabs of its chats. */
const TABS_FILE = 'browser-tabs.json';
const FORMAT_VERSION = 1;
const MAX_FILE_BYTES = 8 * 1024 * 1024;
const MAX_THREADS_KEPT = 1000;
export const MAX_TABS_PER_THREAD = 100;
export const MAX_TITLE_LENGTH = 512;
const MAX_ADDRESS_LENGTH = 8192;
const MAX_ICON_ADDRESS_LENGTH = 2048;
const TAB_ID = /^tab-[0-9a-f]{6}-[1-9]\d{0,14}$/;

const restorableUrl = z.string().refine(isRestorableUrl);
const tabSchema = z.object({
  id: z.string().regex(TAB_ID),
  url: restorableUrl,
  title: z
    .string()
    .catch('')
    .transform((title) => cutText(title, MAX_TITLE_LENGTH)),
  openedBy: z.enum(['person', 'assistant']).catch('person'),
  favicon: z.string().refine(isIconAddress).optional().catch(undefined),
  presetSite: restorableUrl.optional().catch(undefined),
  /** The agent has moved it. */
  steered: z.boolean().optional().catch(undefined),
  /** The host that the person chose for it. */
  personSite: z.string().refine(isSiteName).optional().catch(undefined),
});
const threadSchema = z.object({ active: z.string().nullable().catch(null), tabs: z.array(z.unknown()) });
const fileSchema = z.object({ version: z.literal(FORMAT_VERSION), threads: z.record(z.string(), z.unknown()) });

export type StoredTab = z.infer<typeof tabSchema>;

export interface StoredThread {
  /** Of the tab that the chat shows. */
  readonly active: string | null;
  readonly tabs: readonly StoredTab[];
}

type StoredThreads = ReadonlyMap<string, StoredThread>;

export const tabsFile = (accountFolder: string) => join(accountFolder, TABS_FILE);

/** Whether an address can be opened again later by itself. */
export function isRestorableUrl(address: string): boolean {
  if (address.length > MAX_ADDRESS_LENGTH || !URL.canParse(address)) return false;
  const { protocol, hostname, username, password } = new URL(address);
  return /^https?:$/.test(protocol) && hostname !== '' && username === '' && password === '';
}

export function isIconAddress(address: string): boolean {
  return address.length <= MAX_ICON_ADDRESS_LENGTH && /^https?:/.test(address) && URL.canParse(address);
}

/** What may lie on the disk of a tab: neither its address nor its title gives a secret away. */
export function withoutSecrets({ url, title, favicon, ...tab }: StoredTab): StoredTab {
  const icon = favicon !== undefined && urlWithoutSecrets(favicon) === favicon ? { favicon } : {};
  return { ...tab, ...icon, url: urlWithoutSecrets(url), title: titleWithoutSecrets(title, url) };
}

/** Null when the file can't be opened now. One that nobody understands is set aside, and counts as empty. */
export function readTabRecords(file: string, logger: Logger): StoredThreads | null {
  let isClosed = false;
  const stored = readStoredJson(file, fileSchema, (how) => {
    isClosed = how === 'unopened';
    logger.warn(`The list of browser tabs is ${how}`);
  });
  if (isClosed) return null;
  const threads = new Map<string, StoredThread>();
  for (const [id, value] of Object.entries(stored?.threads ?? {}).slice(0, MAX_THREADS_KEPT)) {
    const thread = id !== '' && id.length <= MAX_ID_LENGTH ? readThread(value) : null;
    if (thread) threads.set(id, thread);
  }
  return threads;
}

function readThread(value: unknown): StoredThread | null {
  const thread = threadSchema.safeParse(value).data;
  const tabs = new Map<string, StoredTab>();
  for (const entry of thread?.tabs.slice(0, MAX_TABS_PER_THREAD) ?? []) {
    const tab = tabSchema.safeParse(entry).data;
    if (tab && !tabs.has(tab.id)) tabs.set(tab.id, tab);
  }
  if (!thread || tabs.size === 0) return null;
  return { tabs: [...tabs.values()], active: tabs.has(thread.active ?? '') ? thread.active : null };
}

/** Where not all fits, the oldest chats are left out. */
export function tabRecordsText(threads: Iterable<readonly [string, StoredThread]>): string {
  const entries = [...threads].filter(([, { tabs }]) => tabs.length > 0).slice(-MAX_THREADS_KEPT);
  const kept: string[] = [];
  let bytes = 64;
  for (const [id, thread] of entries.reverse()) {
    const entry = `${JSON.stringify(id)}:${JSON.stringify(thread)}`;
    bytes += utf8ByteLength(entry) + 1;
    if (bytes > MAX_FILE_BYTES) break;
    kept.push(entry);
  }
  return `{"version":${FORMAT_VERSION},"threads":{${kept.reverse().join()}}}\n`;
}

/** A chat that is deleted while nobody knows whose it is leaves the files of all accounts. */
export function forgetOnDisk(dataFolder: string, sessionID: string, logger: Logger): void {
  const accounts = join(dataFolder, ACCOUNTS_FOLDER);
  for (const account of accountsIn(accounts)) {
    const file = tabsFile(join(accounts, account));
    try {
      // Most chats have no tabs, and to read all the others' takes its time.
      if (!readBytesIfPresent(file)?.includes(JSON.stringify(sessionID))) continue;
      const threads = new Map(readTabRecords(file, logger));
      if (threads.delete(sessionID)) writeFileAtomic(file, tabRecordsText(threads));
    } catch (error) {
      logger.warn('Browser tabs of a deleted chat could not be removed from disk', faultKind(error));
    }
  }
}

function accountsIn(folder: string): readonly string[] {
  try {
    return readdirSync(folder);
  } catch {
    return [];
  }
}
