/*
 * Holds the draft of a preset, the messages about it and the steps that save or delete it. Edits
 * go through `replace`, which drops the server's messages; validation runs again on each new
 * draft. `save` sends the validated document through `savePreset` and sorts the outcome into
 * overtaken, failed or saved. An unclear save is remembered in `lost` and handed to the next
 * attempt, so that it can be recognised at the server.
 */
import { useMemo, useRef, useState } from 'react';
import type { PresetDocument } from '../../../contract/presets.ts';
import { toast } from '../../kit/toast-store.ts';
import { same } from '../../organisation/overtaking.ts';
import { useShown } from '../../state/use-shown.ts';
import type { PresetView } from './preset-answers.ts';
import { type FieldMessages, fieldKey, promptWarnings, validatePresetDocument } from './preset-checks.ts';
import { deletePreset, type LostSave, savePreset } from './save-preset.ts';

interface PresetFormInputs {
  readonly presetId: string | null;
  /** As the server has it. */
  readonly initial: PresetDocument;
  /** What was written before, and never saved. */
  readonly unsaved: PresetDocument | null;
  /** Null until they are known. */
  readonly knownSkills: ReadonlySet<string> | null;
  /** Forgets what is kept of the writing, also when nobody sees the form any more. */
  readonly letGo: () => void;
  readonly onSaved: (view: PresetView) => void;
  readonly onDeleted: () => void;
  /** Somebody else has changed the preset, or deleted it; the step saves this document all the same. */
  readonly onOvertaken: (what: 'changed' | 'deleted', saveAnyway: () => void) => void;
}

interface Notice {
  readonly tone: 'error' | 'ok';
  readonly message: string;
  /** It no longer holds. */
  readonly past?: true;
}

const error = (message: string): Notice => ({ tone: 'error', message });
const ok = (message: string): Notice => ({ tone: 'ok', message });

const NONE: FieldMessages = {};

/** What the sections of the editor read and change. */
export interface PresetForm {
  readonly draft: PresetDocument;
  /**
   * Merges at the top level only: a changed list has to be handed over whole.
   */
  readonly edit: (change: Partial<PresetDocument>) => void;
  /**
   * The path leads to a field or a place in it: `errorOf('skills', 2)` asks about the third skill,
   * `errorOf('skills')` about the list.
   */
  readonly errorOf: (...path: readonly PropertyKey[]) => string | undefined;
  readonly warningOf: (...path: readonly PropertyKey[]) => string | undefined;
}

/** A preset's document while somebody works on it. */
export function usePresetForm(inputs: PresetFormInputs) {
  const { presetId, initial, unsaved, knownSkills, letGo, onSaved, onDeleted, onOvertaken } = inputs;
  // The document as last known at the server: `isDirty` compares with it, and a save may overwrite
  // it. `initial` counts on the first render only; a later one doesn't reset the form.
  const [baseline, setBaseline] = useState(initial);
  const [draft, setDraft] = useState(unsaved ?? initial);
  const [errorsShown, showErrors] = useState(false);
  // These belong to the document that was sent. Their keys hold places in lists, so after an edit
  // they could point at the wrong row.
  const [fromServer, setFromServer] = useState({ errors: NONE, warnings: NONE });
  const [notice, setNotice] = useState(
    unsaved && ok('Это правки, которые вы не успели сохранить — проверьте и сохраните'),
  );
  const [busy, setBusy] = useState(false);
  const lost = useRef<LostSave | null>(null);
  const shown = useShown();

  const check = useMemo(() => validatePresetDocument(draft), [draft]);
  const warnings = useMemo(
    () => ({ ...(knownSkills && promptWarnings(draft, knownSkills)), ...fromServer.warnings }),
    [draft, knownSkills, fromServer],
  );
  // The form's own errors wait for the first attempt to save or for an import; the server's show
  // at once and win where both name a field.
  const errors = { ...(errorsShown && !check.ok && check.errors), ...fromServer.errors };

  const endNotice = () => setNotice((last) => last && { ...last, past: true });
  const replace = (document: PresetDocument) => {
    setDraft(document);
    setFromServer({ errors: NONE, warnings: NONE });
    // What has been saved is no longer all that stands there.
    if (notice?.tone === 'ok') endNotice();
  };
  const fail = (message: string) => {
    setNotice(error(message));
    // Whoever has gone on elsewhere must not take it for done.
    if (!shown.current) toast({ variant: 'destructive', title: message });
  };

  // `began` is what this save may overwrite. The step given to `onOvertaken` passes what is stored
  // now; if that is null, `savePreset` no longer stops at the missing preset and creates it anew.
  async function save(began: PresetDocument | null = baseline): Promise<void> {
    if (busy) return;
    if (!check.ok) {
      showErrors(true);
      setNotice(error('Исправьте отмеченные поля'));
      return;
    }
    setBusy(true);
    endNotice();
    const outcome = await savePreset({ presetId, document: check.document, began, lost: lost.current });
    setBusy(false);
    if (outcome.state === 'overtaken') {
      const { stored } = outcome;
      // The step keeps this render's values: `busy` is still false in it, and it sends the same
      // checked document.
      if (shown.current) onOvertaken(stored ? 'changed' : 'deleted', () => void save(stored));
      else fail(`Пресет не сохранён: его уже ${stored ? 'изменил' : 'удалил'} кто-то другой`);
      return;
    }
    if (outcome.state === 'failed') {
      // Has to be kept even after a failure: without it, a retry of a new preset whose answer was
      // lost could create a second one.
      lost.current = outcome.lost;
      setFromServer({ errors: outcome.errors, warnings: NONE });
      fail(outcome.message);
      return;
    }
    lost.current = null;
    letGo();
    // Baseline and draft both take the document from the server's answer, so the form no longer
    // counts as dirty.
    setBaseline(outcome.view.document);
    setDraft(outcome.view.document);
    showErrors(false);
    setFromServer({ errors: NONE, warnings: outcome.warnings });
    setNotice(ok(savedNotice(Object.keys(outcome.warnings).length)));
    onSaved(outcome.view);
  }

  async function remove(): Promise<void> {
    if (presetId === null) return;
    setBusy(true);
    const result = await deletePreset(presetId);
    setBusy(false);
    if (!result.ok) {
      fail(result.message);
      return;
    }
    letGo();
    onDeleted();
  }

  const form: PresetForm = {
    draft,
    edit: (change) => replace({ ...draft, ...change }),
    errorOf: (...path) => errors[fieldKey(...path)],
    warningOf: (...path) => warnings[fieldKey(...path)],
  };
  return {
    ...{ form, baseline, busy, notice, remove },
    isDirty: !same(draft, baseline),
    isValid: check.ok,
    // Takes no argument, so a click event can't slip in as `began`.
    save: () => save(),
    tell: (message: string) => setNotice(error(message)),
    takeImported(document: PresetDocument) {
      // Comes before the new notice: `replace` may mark the current one as past, and in the other
      // order it would mark this one.
      replace(document);
      showErrors(true);
      setNotice(ok('Пресет загружен в форму — проверьте и сохраните'));
    },
  };
}

const savedNotice = (warned: number) =>
  warned === 0
    ? 'Сохранено'
    : `Сохранено. Навыков из текста промптов нет в каталоге: ${warned} — они отмечены у промптов`;
