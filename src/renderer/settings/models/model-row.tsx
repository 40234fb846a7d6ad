import type { ReactNode } from 'react';
import { Select } from '../../kit/select.tsx';
import { AdminAction, AdminBadge } from '../../kit/settings/admin-list.tsx';
import { PanelRow } from '../../kit/settings/panel-row.tsx';
import { Switch } from '../../kit/switch.tsx';
import { audienceLabel, audienceOf } from '../../organisation/audience.ts';
import type { GroupRecord, ModelRecord, UserRecord } from '../../organisation/catalogue-records.ts';
import type { GrantsLoad } from '../../organisation/grants.ts';
import { BOX_SCOPE_OPTION, scopeLabel, scopeOptionOf } from '../../organisation/record-scope.ts';
import { tokens } from './token-count.ts';

interface ModelRowProps {
  readonly model: ModelRecord;
  readonly grants: GrantsLoad;
  readonly groups: readonly GroupRecord[];
  readonly users: readonly UserRecord[];
  readonly busy: boolean;
  readonly isOpen: boolean;
  readonly onOpen: (open: boolean) => void;
  readonly onMove: (option: string) => void;
  readonly onEnabled: (enabled: boolean) => void;
  readonly onDelete: () => void;
  /** The details, drawn while the row is open. */
  readonly children: ReactNode;
}

export function ModelRow({ model, grants, groups, users, busy, isOpen, children, ...props }: ModelRowProps) {
  const { onOpen, onMove, onEnabled, onDelete } = props;
  const { name, kind, enabled, scope, contextWindow } = model;
  const audience = audienceOf({ enabled, scope, grants: grants.state === 'ready' ? grants.list : [] }, groups);
  const facts = [
    scopeLabel(scope, groups, users),
    model.providerModelId,
    audienceLabel(audience),
    ...(contextWindow === null ? [] : [`окно\u00a0${tokens(contextWindow)}`]),
  ];
  const place = scopeOptionOf(scope);
  return (
    <PanelRow
      about={name}
      busy={busy}
      isOpen={isOpen}
      onOpen={onOpen}
      opener={['Окно и доступ', 'Скрыть']}
      title={name}
      subtitle={
        // No line begins with a dot.
        <span className="whitespace-normal">{facts.join('\u00a0· ')}</span>
      }
      badge={
        <>
          {kind !== 'chat' && <AdminBadge>{kind}</AdminBadge>}
          {model.isDefault && <AdminBadge tone="ok">по умолчанию</AdminBadge>}
          {audience.kind === 'nobody' && grants.state === 'ready' && <AdminBadge tone="warn">никому</AdminBadge>}
        </>
      }
      actions={(opener) => (
        <>
          <Select
            quiet
            aria-label={`Чья модель ${name}`}
            className="w-36"
            value={place}
            disabled={busy}
            onChange={({ target }) => target.value !== place && onMove(target.value)}
          >
            <option value={BOX_SCOPE_OPTION}>Общее</option>
            {groups.map((group) => (
              <option key={group.id} value={group.id}>
                {group.name}
              </option>
            ))}
            {place !== BOX_SCOPE_OPTION && !groups.some((group) => group.id === place) && (
              <option value={place}>{scopeLabel(scope, groups, users)}</option>
            )}
          </Select>
          <Switch
            aria-label={`Модель ${name} включена`}
            className="mx-2"
            checked={enabled}
            disabled={busy}
            onCheckedChange={onEnabled}
          />
          <span className="flex w-28 justify-end">{opener}</span>
          <AdminAction label="Удалить" about={name} tone="warn" disabled={busy} onClick={onDelete} />
        </>
      )}
    >
      <div className="flex flex-col gap-5 rounded-card border border-border bg-background p-4">{children}</div>
    </PanelRow>
  );
}
