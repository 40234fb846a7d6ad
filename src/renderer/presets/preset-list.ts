import { queryOptions, useQuery } from '@tanstack/react-query';
import type { ListedPreset } from '../../contract/presets.ts';
import { bridge } from '../page-bridge.ts';

export const PRESETS_KEY = ['presets'] as const;

const ASK_AGAIN_MS = 10_000;

const presetsQuery = queryOptions({
  queryKey: PRESETS_KEY,
  queryFn: fetchPresets,
  refetchInterval: ({ state }) => (state.status === 'error' ? ASK_AGAIN_MS : false),
});

const NO_PRESETS: readonly ListedPreset[] = [];

/** The workplaces that administrators have made ready for chats to start from, in their order. */
export function usePresets(): readonly ListedPreset[] {
  return useQuery(presetsQuery).data ?? NO_PRESETS;
}

/** Null for a chat without a preset, or with one that is no longer offered. */
export function listedPreset(presets: readonly ListedPreset[], id: string | undefined): ListedPreset | null {
  return presets.find((preset) => preset.id === id) ?? null;
}

async function fetchPresets(): Promise<readonly ListedPreset[]> {
  const reply = await bridge().api.request('presets');
  if (reply.outcome !== 'response' || reply.status !== 200) throw new Error('Presets are unavailable');
  return (reply.body as { presets: readonly ListedPreset[] }).presets;
}
