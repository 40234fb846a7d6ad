/*
 * Edits a connector that already exists, with a button to probe it again and two confirmation
 * dialogs. A submit saves at once, unless it carries a scope: then it waits for the move dialog.
 * Both ways end in the same `save`, which sends the fields first and the move after them. A save
 * that comes back as overtaken opens the second dialog, and confirming that one saves again. The
 * draft belongs to the `form` prop; the state here holds just the question that is open.
 */
import { useState } from 'react';
import type { AdminOperation } from '../../../shared/admin-operations.ts';
import { Button } from '../../kit/button.tsx';
import { ConfirmDialog } from '../../kit/confirm-dialog.tsx';
import { AdminProgress } from '../../kit/progress-line.tsx';
import type { GroupRecord, RecordScope } from '../../organisation/catalogue-records.ts';
import { type GrantsLoad, grantsNote } from '../../organisation/grants.ts';
import { scopeLabel } from '../../organisation/record-scope.ts';
import type { ConnectorRecord } from '../connector-records.ts';
import { ConnectorForm } from '../form/connector-form.tsx';
import type { ConnectorEdit, Overtaken, SaveOutcome } from '../form/save-connector.ts';
import type { UnsavedConnector } from '../form/use-unsaved-connector.ts';

interface ConnectorSettingsProps {
  readonly record: ConnectorRecord;
  readonly form: UnsavedConnector;
  readonly groups: readonly GroupRecord[];
  readonly grants: GrantsLoad;
  readonly busy: boolean;
  readonly progress: { readonly operation: AdminOperation; readonly words: string } | null;
  readonly onSave: (edit: ConnectorEdit) => Promise<SaveOutcome | null>;
  readonly onMove: (scope: RecordScope) => Promise<boolean>;
  readonly onProbe: () => void;
  readonly onCancel: () => void;
}

interface Submitted {
  readonly isChanged: boolean;
  readonly scope: RecordScope | null;
}

/** The form of a connector that there is already. Its move to others is asked about, and sent last. */
export function ConnectorSettings(props: ConnectorSettingsProps) {
  const { record, form, groups, grants, busy, progress } = props;
  // Holds the submit while the person is asked. The narrowed type rules out a null scope, because
  // the dialog has to name the destination.
  const [moving, askToMove] = useState<(Submitted & { readonly scope: RecordScope }) | null>(null);
  const [overtaken, askToOverwrite] = useState<(Submitted & Overtaken) | null>(null);
  // Once there are unsaved edits, their own starting record is the base, even if `record` has been
  // replaced since.
  const base = form.unsaved?.base ?? record;
  const save = async ({ isChanged, scope }: Submitted, shown?: ConnectorRecord) => {
    askToMove(null);
    askToOverwrite(null);
    // After the overwrite dialog the stored record counts as seen, since the person has just been
    // told how it differs. On a first attempt it is the base, together with the `began` of the
    // unsaved edit.
    const known = shown ? { seen: shown } : { seen: base, began: form.unsaved?.began };
    const outcome = await props.onSave({ draft: form.draft, base, ...known });
    // `isChanged` and `scope` are kept with the question, so that a confirmed overwrite still
    // carries out the move that was asked for.
    if (outcome?.overtaken) askToOverwrite({ isChanged, scope, ...outcome.overtaken });
    // Without a saved record nothing is moved, and the form isn't told that its edits are done.
    if (!outcome?.saved) return;
    // A submit that only moves has an empty patch: `isChanged` is false, and the form hears
    // nothing until the move has succeeded.
    if (isChanged) form.saved(outcome.saved);
    // The saved record is passed on with the new scope put in. If the move fails, the form stays
    // with what the save alone gave it.
    if (scope && (await props.onMove(scope))) form.saved({ ...outcome.saved, scope });
  };
  // Progress has two places: a probe reports beside its button, any other operation inside the
  // form.
  const isProbing = progress?.operation === 'connectorProbe';
  return (
    <div className="flex flex-col gap-5">
      <ConnectorForm
        draft={form.draft}
        changes={form.unsaved?.changes ?? {}}
        record={record}
        base={form.unsaved?.base ?? null}
        groups={groups}
        busy={busy}
        progress={progress && !isProbing ? progress.words : null}
        onChange={form.change}
        onSubmit={(patch, scope) => {
          const isChanged = Object.keys(patch).length > 0;
          if (scope) askToMove({ isChanged, scope });
          else void save({ isChanged, scope });
        }}
        onCancel={props.onCancel}
      />
      <div className="flex flex-wrap items-center gap-3 border-t border-border pt-5">
        <Button look="outline" off={busy} onClick={props.onProbe}>
          Проверить заново
        </Button>
        <AdminProgress message={progress && isProbing ? progress.words : null} />
      </div>
      {moving && (
        <ConfirmDialog
          title={`Перенести «${record.name}»?`}
          body={`Коннектор переедет: ${scopeLabel(record.scope, groups)} → ${scopeLabel(moving.scope, groups)}. Кто не попадает в новое место — перестанет его видеть.${grantsNote(record.scope, grants)}`}
          confirmLabel="Перенести"
          cancelLabel="Отмена"
          busy={busy}
          onConfirm={() => void save(moving)}
          onCancel={() => askToMove(null)}
        />
      )}
      {overtaken && (
        <ConfirmDialog
          destructive
          title="Коннектор уже изменил кто-то другой"
          body={`Пока вы правили, на сервере сохранили другое: ${overtaken.fields.join('; ')}. Если сохранить ваше, чужое пропадёт.`}
          confirmLabel="Сохранить моё"
          cancelLabel="Отмена"
          busy={busy}
          onConfirm={() => void save(overtaken, overtaken.stored)}
          onCancel={() => askToOverwrite(null)}
        />
      )}
    </div>
  );
}
