import { type QueryClient, useQueryClient } from '@tanstack/react-query';
import { THREAD_SECTION_PRESET_PREFIX } from '../../../contract/thread-section-prefixes.ts';
import type { LocalSession } from '../../../shared/chat-session.ts';
import { createObservable, useSelected } from '../../state/observable.ts';
import { LOCAL_SESSIONS_KEY } from './local-sessions.ts';
import { cachedRow } from './pending-edits.ts';
import { fetchSectionPage } from './server-threads.ts';

/** By chat: the preset that it was started from here. The server knows it once it knows the chat. */
type BornChats = ReadonlyMap<string, string>;

const born = createObservable<{ readonly chats: BornChats }>({ chats: new Map() });

export function rememberPresetChat(sessionID: string, presetId: string): void {
  const { chats } = born.state;
  if (chats.get(sessionID) !== presetId) born.set({ chats: new Map(chats).set(sessionID, presetId) });
}

export function forgetPresetChat(sessionID: string): void {
  const { chats } = born.state;
  if (chats.has(sessionID)) born.set({ chats: new Map([...chats].filter(([id]) => id !== sessionID)) });
}

const idsOf = (chats: BornChats, presetId: string): ReadonlySet<string> =>
  new Set([...chats].flatMap(([id, preset]) => (preset === presetId ? id : [])));

/** Whether there are chats that were started from a preset; a server that can't be asked has none. */
export async function hasPresetChats(cache: QueryClient, presetId: string): Promise<boolean> {
  const sessions = cache.getQueryData<readonly LocalSession[]>(LOCAL_SESSIONS_KEY) ?? [];
  const here = idsOf(born.state.chats, presetId);
  if (sessions.some(({ id }) => here.has(id))) return true;
  const section = `${THREAD_SECTION_PRESET_PREFIX}${presetId}`;
  const page = await fetchSectionPage({ section, limit: 1 }, null).catch(() => null);
  return page !== null && page.items.length > 0;
}

/** What the server has last told of chats that may have left all lists since. */
const seenAtServer = new Map<string, string | null>();

export function useThreadPresetId(threadId: string | null): string | null {
  const cache = useQueryClient();
  const bornFrom = useSelected(born, ({ chats }) => (threadId === null ? undefined : chats.get(threadId)));
  if (threadId === null) return null;
  if (bornFrom !== undefined) return bornFrom;
  const row = cachedRow(cache, threadId);
  if (row) seenAtServer.set(threadId, row.preset_id ?? null);
  return seenAtServer.get(threadId) ?? null;
}
