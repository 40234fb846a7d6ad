import { queryOptions, useQuery } from '@tanstack/react-query';
import { asJsonObject } from '../../contract/json-object.ts';
import type { PresetDocument } from '../../contract/presets.ts';
import { firstText } from '../../shared/first-text.ts';
import { bridge } from '../page-bridge.ts';

/** A workplace that administrators have made ready for chats to start from. */
export interface ListedPreset {
  readonly id: string;
  readonly document: PresetDocument;
  readonly updatedAt: string;
}

export const PRESETS_KEY = ['presets'] as const;

const presetsQuery = queryOptions({ queryKey: PRESETS_KEY, queryFn: fetchPresets });

const NO_PRESETS: readonly ListedPreset[] = [];

/** In the order of the administrators. */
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
  return readPresets(reply.body);
}

/** Those that can't be read are left out. */
export async function readPresets(body: unknown): Promise<readonly ListedPreset[]> {
  const { presets } = asJsonObject(body);
  if (!Array.isArray(presets) || presets.length === 0) return NO_PRESETS;
  // The page does without the schemas until there is something to check.
  const { presetDocumentSchema } = await import('../../contract/presets.ts');
  return presets.map(asJsonObject).flatMap((entry): readonly ListedPreset[] => {
    const id = firstText(entry.id);
    const document = presetDocumentSchema.safeParse(entry.document);
    if (id === null || typeof entry.updatedAt !== 'string' || !document.success) return [];
    return [{ id, document: document.data, updatedAt: entry.updatedAt }];
  });
}
