import { z } from 'zod';
import { opencodeIdSchema } from './fields.ts';
import { isJsonObject, type JsonObject } from './json-object.ts';
import { PRESET_LIMITS, presetSiteSchema } from './presets.ts';

/** Key in an engine session's metadata under which the application keeps its own data about the chat. */
export const ORVANTA_METADATA_KEY = 'orvanta';

/** The preset that a chat was started from, as it was then. */
export const plantedPresetSchema = z.object({
  id: opencodeIdSchema,
  sites: z.array(presetSiteSchema).max(PRESET_LIMITS.sites),
});
export type PlantedPreset = z.infer<typeof plantedPresetSchema>;

export interface ChatMetadata {
  workingDirectory: string | null;
  temporary?: true;
  preset?: PlantedPreset;
}

export function orvantaMetadata(
  workingDirectory: string | null,
  temporary = false,
  preset: PlantedPreset | null = null,
): { [ORVANTA_METADATA_KEY]: ChatMetadata } {
  return {
    [ORVANTA_METADATA_KEY]: { workingDirectory, ...(temporary && { temporary }), ...(preset && { preset }) },
  };
}

export function readPlantedPreset(value: unknown): PlantedPreset | null {
  return plantedPresetSchema.safeParse(value).data ?? null;
}

export function plantedPreset(metadata: unknown): PlantedPreset | null {
  return readPlantedPreset(plantedRecord(metadata)?.preset);
}

export function plantedTemporary(metadata: unknown): boolean {
  return plantedRecord(metadata)?.temporary === true;
}

export type PlantedWorkingDirectory = { planted: false } | { planted: true; value: string | null };

/** A chat that carries the key has said what its folder is, even when it says none. */
export function plantedWorkingDirectory(metadata: unknown): PlantedWorkingDirectory {
  if (!isJsonObject(metadata) || metadata[ORVANTA_METADATA_KEY] === undefined) return { planted: false };
  const folder = plantedRecord(metadata)?.workingDirectory;
  return { planted: true, value: typeof folder === 'string' ? folder : null };
}

function plantedRecord(metadata: unknown): JsonObject | null {
  const planted = isJsonObject(metadata) ? metadata[ORVANTA_METADATA_KEY] : null;
  return isJsonObject(planted) ? planted : null;
}
