import type { QueryClient } from '@tanstack/react-query';
import type { ListedPreset } from '../../../contract/presets.ts';
import { listedPreset, PRESETS_KEY, usePresets } from '../../presets/preset-list.ts';
import { threadPreset, useThreadPreset } from '../../sidebar/queries/preset-chats.ts';
import { type ActiveChat, sessionIdOf } from './active-chat.ts';

interface ChatPreset {
  /** Null for a chat without a preset, or with one that is no longer offered. */
  readonly listed: ListedPreset | null;
  /** Those that the chat was started with. */
  readonly sites: readonly string[];
}

const NO_SITES: readonly string[] = [];

/** Nothing of a temporary chat is recorded. */
const recordedId = (chat: ActiveChat | null) => (chat?.temporary ? null : sessionIdOf(chat));

/** The preset that a chat was started from. */
export function useChatPreset(chat: ActiveChat | null): ChatPreset {
  const recorded = useThreadPreset(recordedId(chat));
  const listed = listedPreset(usePresets(), chat?.presetId ?? recorded.id ?? undefined);
  return { listed, sites: recorded.sites ?? listed?.document.sites ?? NO_SITES };
}

/** The same for whoever asks once. */
export function presetOfChat(cache: QueryClient, chat: ActiveChat): ListedPreset | null {
  const id = chat.presetId ?? threadPreset(cache, recordedId(chat)).id;
  return listedPreset(cache.getQueryData(PRESETS_KEY) ?? [], id ?? undefined);
}
