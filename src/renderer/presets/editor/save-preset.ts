import type { PresetDocument } from '../../../contract/presets.ts';
import { type AdminResult, callAdmin, mayBeDone } from '../../organisation/call-admin.ts';
import { isOvertaken, readAnew, same, UNCLEAR_ANSWER } from '../../organisation/overtaking.ts';
import { type PresetView, readPresetView, readPresetViews, referenceErrors, serverWarnings } from './preset-answers.ts';
import type { FieldMessages } from './preset-checks.ts';

/** A document was sent, and nobody can tell what became of it. */
export interface LostSave {
  /** Null for a new preset that hasn't been found yet. */
  readonly id: string | null;
  readonly document: PresetDocument;
  /** The presets that there were before. */
  readonly known: ReadonlySet<string>;
}

interface PresetSave {
  /** Null for a new preset. */
  readonly presetId: string | null;
  readonly document: PresetDocument;
  /** What may be overwritten: the document as its author last saw it at the server. Null if they know that it has gone. */
  readonly began: PresetDocument | null;
  readonly lost: LostSave | null;
}

type SaveOutcome =
  | { readonly state: 'saved'; readonly view: PresetView; readonly warnings: FieldMessages }
  /** Somebody else has saved another document meanwhile, or deleted the preset: then there is none. */
  | { readonly state: 'overtaken'; readonly stored: PresetDocument | null }
  | {
      readonly state: 'failed';
      readonly message: string;
      readonly errors: FieldMessages;
      readonly lost: LostSave | null;
    };

export async function savePreset({ presetId, document, began, lost }: PresetSave): Promise<SaveOutcome> {
  const listed = await readAnew('presetsList', readPresetViews);
  if (!listed.ok) return { state: 'failed', message: listed.reason, errors: {}, lost };
  const presets = listed.value;

  const target = lost?.id ?? presetId;
  // A new preset whose answer was lost must not be made a second time.
  const found = presets.find((preset) => preset.id === target) ?? (lost && arrived(lost, presets));
  const id = found?.id ?? null;
  const stored = found?.document ?? null;
  const isGone = stored === null && presetId !== null && began !== null;
  if (isGone || (stored && isOvertaken(stored, [began, document, lost?.document])))
    return { state: 'overtaken', stored };

  const result = await (id === null
    ? callAdmin('presetCreate', { body: { document } })
    : callAdmin('presetUpdate', { params: { id }, body: { document } }));
  const sent: LostSave = { id, document, known: new Set(presets.map((preset) => preset.id)) };
  if (result.ok) {
    const view = readPresetView(result.value);
    if (view) return { state: 'saved', view, warnings: serverWarnings(result.value) };
    return { state: 'failed', message: UNCLEAR_ANSWER, errors: {}, lost: sent };
  }
  if (mayBeDone(result)) {
    const again = await callAdmin('presetsList');
    const view = again.ok && arrived(sent, readPresetViews(again.value) ?? []);
    if (view) return { state: 'saved', view, warnings: {} };
    return { state: 'failed', message: result.message, errors: {}, lost: sent };
  }
  const errors = result.code === 'preset_references_unavailable' ? referenceErrors(document, result.body) : {};
  return { state: 'failed', message: result.message, errors, lost: lost && { ...lost, id } };
}

export async function deletePreset(id: string): Promise<AdminResult> {
  const result = await callAdmin('presetDelete', { params: { id } });
  if (result.ok || !mayBeDone(result)) return result;
  const listed = await callAdmin('presetsList');
  const left = listed.ok ? readPresetViews(listed.value) : null;
  return left && !left.some((preset) => preset.id === id) ? listed : result;
}

const arrived = ({ id, document, known }: LostSave, presets: readonly PresetView[]) =>
  presets.find((preset) => (id === null ? !known.has(preset.id) : preset.id === id) && same(preset.document, document));
