/*
 * Switches between the list of presets and the editor of one of them, and sends the changes that
 * are made in the list. `opening` decides which is shown: null means the list. A new order is
 * shown from `ahead` before the server has answered, while answers reach the list through
 * `list.show`. Leaving the editor or saving in it rereads both this list and the one under
 * `PRESETS_KEY`.
 */
import { useQueryClient } from '@tanstack/react-query';
import { useState } from 'react';
import { asJsonObject } from '../../../contract/json-object.ts';
import { useAdminChanges } from '../../organisation/use-admin-changes.ts';
import { useAdminList } from '../../organisation/use-admin-list.ts';
import { keptDraft } from '../../state/kept-drafts.ts';
import { reread } from '../../state/query-client.ts';
import { readConnectorOptions, readSkillOptions } from '../editor/catalog-options.ts';
import { type PresetView, readPresetView, readPresetViews } from '../editor/preset-answers.ts';
import { blankPresetDocument, coercePresetDocument, moveItem } from '../editor/preset-document.ts';
import { PresetEditor, type UnsavedPreset } from '../editor/preset-editor.tsx';
import { PRESETS_KEY } from '../preset-list.ts';
import { PresetOrder } from './preset-order.tsx';

interface PresetsAdminTabProps {
  /** Whoever is signed in; their unsaved preset is kept for them. */
  readonly selfId: string | null;
}

interface Opening extends UnsavedPreset {
  /** Each opening has an editor of its own. */
  readonly number: number;
}

/** The workplaces of the whole organisation: their order, whether they are offered, and what is in them. */
export function PresetsAdminTab({ selfId }: PresetsAdminTabProps) {
  const cache = useQueryClient();
  const list = useAdminList('presetsList', readPresetViews);
  const skills = useAdminList('skillsList', readSkillOptions);
  const connectors = useAdminList('connectorsList', readConnectorOptions);
  // The buttons of the sidebar follow every change at once.
  const refresh = () => {
    void reread(cache, PRESETS_KEY);
    void list.reread();
  };
  const { busy, notice, tell, run } = useAdminChanges(refresh);
  // Starts at 1, because 0 belongs to the opening that `unsavedOpening` restores.
  const [openings, setOpenings] = useState(1);
  // The draft is looked up on the first render only. If there is one, the tab begins in the editor
  // instead of the list.
  const [opening, setOpening] = useState(() => unsavedOpening(selfId));
  const [lastOpened, setLastOpened] = useState<string | null>(null);
  /** What the server is being told, until it has answered. */
  const [ahead, setAhead] = useState<{ readonly of: unknown; readonly presets: readonly PresetView[] } | null>(null);
  // The order shown ahead counts only while the list still holds the very value it was made from.
  // Once another value arrives, it drops out without being cleared.
  const presets = ahead?.of === list.value && ahead ? ahead.presets : list.value;

  // Null opens a preset that doesn't exist yet, with a blank document. The old notice is cleared
  // first, so it isn't met again on the way back.
  const open = (presetId: string | null, initial = blankPresetDocument()) => {
    tell(null);
    setOpenings(openings + 1);
    setLastOpened(presetId);
    setOpening({ number: openings, presetId, initial, unsaved: null });
  };
  const close = () => {
    setOpening(null);
    refresh();
  };

  async function move(from: number, to: number): Promise<void> {
    if (!presets || busy) return;
    // The request carries every id in its new order, not the move: p0, p1, p2 with 0 moved to 1
    // sends p1, p0, p2.
    const moved = moveItem(presets, from, to);
    setAhead({ of: list.value, presets: moved });
    const body = { ids: moved.map(({ id }) => id) };
    const isMoved = await run('presetsOrder', { body }, ({ value }) => list.show(value));
    // After a failure the list may still hold the same value, and the refused order would go on
    // being shown.
    if (!isMoved) setAhead(null);
  }

  function switchPreset({ id }: PresetView, enabled: boolean): void {
    void run('presetUpdate', { params: { id }, body: { enabled } }, ({ value }) => {
      // An answer that can't be read as a preset leaves the list as it is.
      const changed = readPresetView(value);
      if (changed) list.show({ presets: presets?.map((known) => (known.id === id ? changed : known)) });
    });
  }

  if (opening) {
    return (
      <PresetEditor
        key={opening.number}
        {...opening}
        selfId={selfId}
        skills={skills}
        connectors={connectors}
        onBack={close}
        onDeleted={close}
        onSaved={({ id }) => {
          // It may have been left meanwhile.
          setOpening((current) => current && { ...current, presetId: id });
          // A preset just created has a row by now, and the focus should return to it rather than
          // to the add button.
          setLastOpened(id);
          refresh();
        }}
      />
    );
  }
  return (
    <PresetOrder
      presets={presets}
      notice={notice ?? list.failure}
      busy={busy}
      lastOpened={lastOpened}
      onRetry={list.reread}
      onNew={() => open(null)}
      onOpen={({ id, document }) => open(id, document)}
      onMove={move}
      onSwitch={switchPreset}
    />
  );
}

/**
 * Null unless both documents can be read from the draft. A draft without a text `presetId` is
 * taken as a preset that hasn't been created.
 */
function unsavedOpening(selfId: string | null): Opening | null {
  const kept = asJsonObject(selfId === null ? null : keptDraft(selfId, 'preset'));
  const initial = coercePresetDocument(kept.initial);
  const unsaved = coercePresetDocument(kept.unsaved);
  const presetId = typeof kept.presetId === 'string' ? kept.presetId : null;
  return initial && unsaved && { number: 0, presetId, initial, unsaved };
}
