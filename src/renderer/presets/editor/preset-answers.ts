import { asJsonObject } from '../../../contract/json-object.ts';
import type { PresetDocument } from '../../../contract/presets.ts';
import { readList } from '../../organisation/catalogue-records.ts';
import { type FieldMessages, fieldKey, warningsOf } from './preset-checks.ts';
import { coercePresetDocument, recordsOf } from './preset-document.ts';

/** A preset as its administrators see it. */
export interface PresetView {
  readonly id: string;
  readonly enabled: boolean;
  readonly document: PresetDocument;
}

/** Null for what is no list: nothing may be told from it, least of all that there are none. */
export const readPresetViews = (body: unknown) =>
  Array.isArray(asJsonObject(body).presets) ? readList(body, 'presets', readPresetView) : null;

export function readPresetView(body: unknown): PresetView | null {
  const { id, enabled, document } = asJsonObject(body);
  const read = coercePresetDocument(document);
  return typeof id === 'string' && read ? { id, enabled: enabled === true, document: read } : null;
}

/** Marks the skills and connectors that the server can't find for everybody who sees the preset. */
export function referenceErrors(document: PresetDocument, body: unknown): FieldMessages {
  const errors: Record<string, string> = {};
  const mark = (list: 'skills' | 'connectors', named: unknown, message: string) => {
    const index = typeof named === 'string' ? document[list].indexOf(named) : -1;
    if (index >= 0) errors[fieldKey(list, index)] = message;
  };
  for (const { kind, name, slug } of recordsOf(asJsonObject(body).references)) {
    if (kind === 'skill') mark('skills', name, 'Навык не виден в области пресета');
    if (kind === 'connector') mark('connectors', slug, 'Коннектор не виден в области пресета');
  }
  return errors;
}

export function serverWarnings(body: unknown): FieldMessages {
  return warningsOf(
    recordsOf(asJsonObject(body).warnings).flatMap(({ group, prompt, skill }) =>
      typeof group === 'number' && typeof prompt === 'number' && typeof skill === 'string'
        ? { group, prompt, skill }
        : [],
    ),
  );
}
