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
import type { UnsavedConnector } from '../form/use-unsaved-connector.ts';

interface ConnectorSettingsProps {
  readonly record: ConnectorRecord;
  readonly form: UnsavedConnector;
  readonly groups: readonly GroupRecord[];
  readonly grants: GrantsLoad;
  readonly busy: boolean;
  readonly progress: { readonly operation: AdminOperation; readonly words: string } | null;
  /** False when it was refused. */
  readonly onSave: (patch: object) => Promise<boolean>;
  readonly onMove: (scope: RecordScope) => Promise<boolean>;
  readonly onProbe: () => void;
  readonly onCancel: () => void;
}

/** The form of a connector that there is already. Its move to others is asked about, and sent last. */
export function ConnectorSettings(props: ConnectorSettingsProps) {
  const { record, form, groups, grants, busy, progress } = props;
  const [pending, setPending] = useState<{ readonly patch: object; readonly scope: RecordScope } | null>(null);
  const save = async (patch: object) => {
    const isSaved = await props.onSave(patch);
    if (isSaved) form.saved();
    return isSaved;
  };
  const move = async (patch: object, scope: RecordScope) => {
    setPending(null);
    if (Object.keys(patch).length > 0 && !(await save(patch))) return;
    if (await props.onMove(scope)) form.saved();
  };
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
        onSubmit={(patch, scope) => (scope ? setPending({ patch, scope }) : void save(patch))}
        onCancel={props.onCancel}
      />
      <div className="flex flex-wrap items-center gap-3 border-t border-border pt-5">
        <Button look="outline" off={busy} onClick={props.onProbe}>
          Проверить заново
        </Button>
        <AdminProgress message={progress && isProbing ? progress.words : null} />
      </div>
      {pending && (
        <ConfirmDialog
          title={`Перенести «${record.name}»?`}
          body={`Коннектор переедет: ${scopeLabel(record.scope, groups)} → ${scopeLabel(pending.scope, groups)}. Кто не попадает в новое место — перестанет его видеть.${grantsNote(record.scope, grants)}`}
          confirmLabel="Перенести"
          cancelLabel="Отмена"
          busy={busy}
          onConfirm={() => void move(pending.patch, pending.scope)}
          onCancel={() => setPending(null)}
        />
      )}
    </div>
  );
}
