import type { ListedPreset } from '../../../contract/presets.ts';
import { listedPreset, usePresets } from '../../presets/preset-list.ts';
import { useThreadPreset } from '../../sidebar/queries/preset-chats.ts';
import { type ActiveChat, sessionIdOf } from './active-chat.ts';

interface ChatPreset {
  /** Null for a chat without a preset, or with one that is no longer offered. */
  readonly listed: ListedPreset | null;
  /** Those that the chat was started with. */
  readonly sites: readonly string[];
}

const NO_SITES: readonly string[] = [];

/** The preset that a chat was started from. */
export function useChatPreset(chat: ActiveChat | null): ChatPreset {
  const recorded = useThreadPreset(chat?.temporary ? null : sessionIdOf(chat));
  const listed = listedPreset(usePresets(), chat?.presetId ?? recorded.id ?? undefined);
  return { listed, sites: recorded.sites ?? listed?.document.sites ?? NO_SITES };
}
