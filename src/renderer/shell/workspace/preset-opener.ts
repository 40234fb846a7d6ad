import { useQueryClient } from '@tanstack/react-query';
import { useRef } from 'react';
import { openPresetScreen } from '../../cover/cover-store.ts';
import { hasPresetChats } from '../../sidebar/queries/preset-chats.ts';
import { useWorkspace } from './workspace-services.ts';

/** Leads to the chats of a preset, or to its first one. The last press counts, unless the person has gone elsewhere. */
export function usePresetOpener(): (presetId: string) => Promise<void> {
  const cache = useQueryClient();
  const { open, actions } = useWorkspace();
  const presses = useRef(0);
  return async (presetId) => {
    presses.current += 1;
    const mine = presses.current;
    const { chat } = open.state;
    const hasChats = await hasPresetChats(cache, presetId);
    if (mine !== presses.current || open.state.chat !== chat) return;
    if (hasChats) openPresetScreen(presetId);
    else actions.newPresetChat(presetId);
  };
}
