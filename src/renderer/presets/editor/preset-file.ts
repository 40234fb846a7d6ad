import { normalizePresetSite, PRESET_LIMITS, type PresetDocument } from '../../../contract/presets.ts';
import type { Result } from '../../../shared/result.ts';
import { coercePresetDocument } from './preset-document.ts';

const NOT_A_PRESET = 'Файл не похож на пресет';

export function importPresetJson(text: string): Result<PresetDocument> {
  let value: unknown;
  try {
    value = JSON.parse(text);
  } catch {
    return { ok: false, reason: `${NOT_A_PRESET}: это не JSON` };
  }
  const document = coercePresetDocument(value);
  if (document === null) return { ok: false, reason: NOT_A_PRESET };
  return { ok: true, value: { ...document, sites: document.sites.map(normalizePresetSite) } };
}

export const exportPresetJson = (document: PresetDocument) => `${JSON.stringify(document, null, 2)}\n`;

// biome-ignore lint/suspicious/noControlCharactersInRegex: file names can't hold them
const NOT_IN_NAMES = /[\\/:*?"<>|\u0000-\u001f]+/g;

export function exportFileName({ title }: PresetDocument): string {
  // One that is too long to be saved as a preset would be too long for a file, too.
  const name = Array.from(title).slice(0, PRESET_LIMITS.title).join('').replace(NOT_IN_NAMES, ' ').trim();
  return `${name || 'preset'}.json`;
}
