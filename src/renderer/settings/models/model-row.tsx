/*
 * Draws one model as a row that opens: its facts in the subtitle, badges for what is unusual, and
 * controls to move it, switch it on or off, or delete it. It keeps no state of its own. Labels are
 * worked out at each render from the model, its grants, the departments and the people, and each
 * action is only reported to the parent, which decides whether to ask first.
 */
import type { ReactNode } from 'react';
import { OptionPicker } from '../../kit/option-picker.tsx';
import { AdminAction, AdminBadge } from '../../kit/settings/admin-list.tsx';
import { PanelRow } from '../../kit/settings/panel-row.tsx';
import { Switch } from '../../kit/switch.tsx';
import { audienceLabel, audienceOf } from '../../organisation/audience.ts';
import type { GroupRecord, ModelRecord, UserRecord } from '../../organisation/catalogue-records.ts';
import type { GrantsLoad } from '../../organisation/grants.ts';
import { BOX_SCOPE_OPTION, scopeLabel, scopeOptionOf } from '../../organisation/record-scope.ts';
import { specialKind } from './model-kind.ts';
import { tokens } from './token-count.ts';

interface ModelRowProps {
  readonly model: ModelRecord;
  /**
   * May still be on its way or have failed; its list is used only in the 'ready' state.
   */
  readonly grants: GrantsLoad;
  readonly groups: readonly GroupRecord[];
  readonly users: readonly UserRecord[];
  readonly busy: boolean;
  readonly isOpen: boolean;
  readonly onOpen: (open: boolean) => void;
  /**
   * Gets the picker's option, not a scope: `BOX_SCOPE_OPTION`, a department's id, or the extra
   * option for the present place.
   */
  readonly onMove: (option: string) => void;
  readonly onEnabled: (enabled: boolean) => void;
  readonly onDelete: () => void;
  /** The details, drawn while the row is open. */
  readonly children: ReactNode;
}

export function ModelRow({ model, grants, groups, users, busy, isOpen, children, ...props }: ModelRowProps) {
  const { onOpen, onMove, onEnabled, onDelete } = props;
  const { name, kind, enabled, scope, contextWindow } = model;
  // Grants that aren't ready count as none here. The result may then be 'nobody' too early, which
  // is why the warning badge also waits for 'ready'.
  const audience = audienceOf({ enabled, scope, grants: grants.state === 'ready' ? grants.list : [] }, groups);
  const owner = scopeLabel(scope, groups, users);
  // An unknown window is left out rather than shown as empty. The non-breaking space keeps its
  // number on the same line as the word.
  const facts = [
    owner,
    model.providerModelId,
    audienceLabel(audience),
    ...(contextWindow === null ? [] : [`окно\u00a0${tokens(contextWindow)}`]),
  ];
  // Null for 'chat' and for no kind, so most models get no badge. A kind without a translation is
  // shown by its own name.
  const special = specialKind(kind);
  const place = scopeOptionOf(scope);
  // Only the common place and the departments can be chosen. A model may belong elsewhere, say to
  // a department that isn't in `groups`; the picker then gets one more option, labelled with
  // `owner`, as its value would otherwise match none.
  const places = [
    { value: BOX_SCOPE_OPTION, label: 'Общее' },
    ...groups.map((group) => ({ value: group.id, label: group.name })),
  ];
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
          {special && <AdminBadge>{special}</AdminBadge>}
          {model.isDefault && <AdminBadge tone="ok">по умолчанию</AdminBadge>}
          {audience.kind === 'nobody' && grants.state === 'ready' && <AdminBadge tone="warn">никому</AdminBadge>}
        </>
      }
      actions={(opener) => (
        <>
          <OptionPicker
            quiet
            label={`Чья модель ${name}`}
            options={places.some(({ value }) => value === place) ? places : [...places, { value: place, label: owner }]}
            value={place}
            disabled={busy}
            onPick={onMove}
            className="w-28"
          />
          <Switch
            aria-label={`Модель ${name} включена`}
            className="mx-1.5"
            checked={enabled}
            disabled={busy}
            onCheckedChange={onEnabled}
          />
          <span className="flex w-28 justify-end">{opener}</span>
          <AdminAction label="Удалить" about={name} tone="warn" disabled={busy} onClick={onDelete} />
        </>
      )}
    >
      <div className="flex flex-col gap-5">{children}</div>
    </PanelRow>
  );
}
