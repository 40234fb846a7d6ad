import { type QueryClient, useQueryClient } from '@tanstack/react-query';
import { useMemo } from 'react';
import { THREAD_SECTION_PRESET_PREFIX } from '../../../contract/thread-section-prefixes.ts';
import type { LocalSession } from '../../../shared/engine-session.ts';
import { createObservable, useSelected } from '../../state/observable.ts';
import { cachedRow } from './edit-overlays.ts';
import { LOCAL_SESSIONS_KEY } from './local-sessions.ts';
import { fetchSectionPage } from './server-threads.ts';

/** By chat: the preset that it was started from here. The server knows it once it knows the chat. */
type BornChats = ReadonlyMap<string, string>;

const born = createObservable<{ readonly chats: BornChats }>({ chats: new Map() });

export function rememberPresetChat(sessionID: string, presetId: string): void {
  const { chats } = born.state;
  if (chats.get(sessionID) !== presetId) born.set({ chats: new Map(chats).set(sessionID, presetId) });
}

/** Whether a message or other work has made it one of the preset's chats here. */
export const isPresetChat = (sessionID: string) => born.state.chats.has(sessionID);

export function forgetPresetChat(sessionID: string): void {
  const { chats } = born.state;
  if (chats.has(sessionID)) born.set({ chats: new Map([...chats].filter(([id]) => id !== sessionID)) });
}

const idsOf = (chats: BornChats, presetId: string): ReadonlySet<string> =>
  new Set([...chats].flatMap(([id, preset]) => (preset === presetId ? id : [])));

/** The chats of this device that were started from a preset here. */
export function useBornPresetChatIds(presetId: string): ReadonlySet<string> {
  const chats = useSelected(born, (state) => state.chats);
  return useMemo(() => idsOf(chats, presetId), [chats, presetId]);
}

/** Whoever presses a preset doesn't wait longer for a server that is slow. */
const LOOKUP_LIMIT_MS = 1500;

/** As the server calls the list of its chats. */
export const presetSection = (presetId: string) => `${THREAD_SECTION_PRESET_PREFIX}${presetId}`;

/** Whether there are chats that were started from a preset; a server that can't be asked has none. */
export async function hasPresetChats(cache: QueryClient, presetId: string): Promise<boolean> {
  const sessions = cache.getQueryData<readonly LocalSession[]>(LOCAL_SESSIONS_KEY) ?? [];
  const here = idsOf(born.state.chats, presetId);
  if (sessions.some(({ id }) => here.has(id))) return true;
  const section = presetSection(presetId);
  const late = new Promise<null>((resolve) => setTimeout(() => resolve(null), LOOKUP_LIMIT_MS));
  const page = await Promise.race([fetchSectionPage({ section, limit: 1 }, null).catch(() => null), late]);
  return page !== null && page.items.length > 0;
}

/** The preset that a chat was started from. */
interface ThreadPreset {
  readonly id: string | null;
  /** Those that the preset had then, where they were recorded. */
  readonly sites: readonly string[] | null;
}

const NO_PRESET: ThreadPreset = { id: null, sites: null };

/** What the server has last told of chats that may have left all lists since. */
const seenAtServer = new Map<string, ThreadPreset>();

export function useThreadPreset(threadId: string | null): ThreadPreset {
  const cache = useQueryClient();
  // It shows at once in a chat that has just become one of a preset.
  useSelected(born, ({ chats }) => (threadId === null ? undefined : chats.get(threadId)));
  return threadPreset(cache, threadId);
}

/** As far as it is known now. */
export function threadPreset(cache: QueryClient, threadId: string | null): ThreadPreset {
  if (threadId === null) return NO_PRESET;
  const row = cachedRow(cache, threadId);
  if (row) seenAtServer.set(threadId, { id: row.preset_id ?? null, sites: row.preset_sites ?? null });
  const seen = seenAtServer.get(threadId) ?? NO_PRESET;
  const bornFrom = born.state.chats.get(threadId);
  if (bornFrom !== undefined) return { ...seen, id: bornFrom };
  // The server may be away, or the chat far down its lists.
  return seen.id === null ? (keptHere(cache, threadId) ?? seen) : seen;
}

const keptHere = (cache: QueryClient, threadId: string) =>
  cache.getQueryData<readonly LocalSession[]>(LOCAL_SESSIONS_KEY)?.find(({ id }) => id === threadId)?.preset;
