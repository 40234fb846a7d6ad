/*
 * Lays out the page of one connector: a head with its name and state, and tabs for tools, settings
 * and access. The page holds what the tabs share, namely the unsaved form, the grants and the
 * chosen tab, and passes the work itself on to the callbacks in its props. The row is enough for
 * the head and the tools, while settings and access need the record and show a plain note without
 * it. Going back and cancelling both pass through the leave guard, so that typed changes aren't
 * lost unasked.
 */
import ArrowLeft from 'lucide-react/icons/arrow-left';
import { type ReactNode, useMemo, useState } from 'react';
import type { AdminOperation } from '../../../shared/admin-operations.ts';
import { Button } from '../../kit/button.tsx';
import { AdminBadge, AdminEmpty, AdminSection } from '../../kit/settings/admin-list.tsx';
import { useLeaveGuard } from '../../kit/settings/leave-guard.tsx';
import { Tab, TabList, TabPanel, Tabs } from '../../kit/tabs.tsx';
import type { GroupRecord, RecordScope, UserRecord } from '../../organisation/catalogue-records.ts';
import { useGrants } from '../../organisation/use-grants.ts';
import { ConnectorToolsPanel } from '../approval/connector-tools-panel.tsx';
import { ConnectorAvatar } from '../connector-avatar.tsx';
import type { ConnectorRecord } from '../connector-records.ts';
import type { ConnectorEdit, SaveOutcome } from '../form/save-connector.ts';
import { useUnsavedConnector } from '../form/use-unsaved-connector.ts';
import { ToolPermissionsPanel } from '../permissions/tool-permissions-panel.tsx';
import { type ConnectorRow, PROBE_FAILED_BADGE } from '../rows/connector-rows.ts';
import { StatusPill } from '../rows/status-pill.tsx';
import { ConnectorAccess } from './connector-access.tsx';
import { ConnectorSettings } from './connector-settings.tsx';

interface ConnectorPageProps {
  readonly row: ConnectorRow;
  /** What the list offers to do with the connector. */
  readonly action: ReactNode;
  /** Null where the administration didn't tell of it. */
  readonly record: ConnectorRecord | null;
  readonly groups: readonly GroupRecord[];
  readonly users: readonly UserRecord[];
  /**
   * Decides whether there is more than the tools tab, and whether the approval section is drawn in
   * it.
   */
  readonly canManage: boolean;
  readonly busy: boolean;
  /** What is being done with this connector. */
  readonly progress: { readonly operation: AdminOperation; readonly words: string } | null;
  /** Whoever is signed in; what they don't save is kept for them. */
  readonly selfId: string | null;
  readonly onSave: (edit: ConnectorEdit) => Promise<SaveOutcome | null>;
  readonly onMove: (scope: RecordScope, id: string) => Promise<boolean>;
  readonly onProbe: (id: string) => void;
  /** Other tools are approved, or others may use them: the lists are to be read anew. */
  readonly onApplied: () => void;
  /** Has asked already where something would be lost. */
  readonly onBack: () => void;
  /** Changes were given up: what was said of the latest attempt to save them is of no more use. */
  readonly onGiveUp: () => void;
}

/**
 * The order counts: whoever can't manage gets only the first entry, so `tools` has to stay there.
 */
const PAGE_TABS = { tools: 'Инструменты', settings: 'Настройки', access: 'Доступ' } as const;
type PageTab = keyof typeof PAGE_TABS;

const NO_RECORD = 'Настройки этой записи сервер не отдал.';

/** One connector: what its tools may do for the person and, for administrators, all that can be set of it. */
export function ConnectorPage(props: ConnectorPageProps) {
  const { row, record, groups, users, canManage, busy, progress, selfId } = props;
  // Kept here and not in the settings tab, so that edits outlive a switch of tabs and the back
  // button in the head can be guarded too.
  const form = useUnsavedConnector({ id: row.id, record, selfId });
  // `question` has to stay in what the page draws, since it is the guard's part of the screen.
  const { leave, question } = useLeaveGuard(form.isDirty, form.drop);
  // Keeps the same array for as long as the record is the same; a literal in the call below would
  // be a new list on every render.
  const records = useMemo(() => record && [record], [record]);
  // The hook is called with or without a record, as the order of hooks must not change; what it
  // returns is then asked for this connector's grants.
  const grants = useGrants('connectorGrants', records)(row.id);
  // Read at the first render only: whoever comes back to changes kept from before lands on the
  // settings, and later edits don't move the tab.
  const [tab, setTab] = useState<PageTab>(form.unsaved ? 'settings' : 'tools');
  // The person's own permissions and the administrator's approval show the same words when there
  // are no tools.
  const emptyWords = emptyToolsWords(row, canManage);

  // Without `canManage` the value is held at 'tools' whatever `tab` says, so losing the right
  // while on another tab leads back to the tools and not to a tab that is no longer listed.
  return (
    <div className="flex flex-col gap-5">
      <ConnectorHead row={row} action={props.action} onBack={() => leave(props.onBack)} />
      <Tabs
        value={canManage ? tab : 'tools'}
        onValueChange={(value) => setTab(value as PageTab)}
        className="flex flex-col gap-5"
      >
        <TabList aria-label="О коннекторе">
          {Object.entries(PAGE_TABS)
            .slice(0, canManage ? undefined : 1)
            .map(([value, title]) => (
              <Tab key={value} value={value}>
                {title}
              </Tab>
            ))}
        </TabList>
        <TabPanel value="tools" className="flex flex-col gap-6">
          {!canManage && <ToolPermissionsPanel connectorId={row.id} tools={row.tools} emptyWords={emptyWords} />}
          {canManage && row.tools.length > 0 && (
            <AdminSection title="Мои разрешения">
              <ToolPermissionsPanel connectorId={row.id} tools={row.tools} emptyWords={emptyWords} />
            </AdminSection>
          )}
          {canManage && (
            <AdminSection title="Одобрение администратором">
              <ConnectorToolsPanel
                connectorId={row.id}
                checkedAt={record?.probeCheckedAt ?? null}
                emptyWords={emptyWords}
                onApplied={props.onApplied}
              />
            </AdminSection>
          )}
        </TabPanel>
        <TabPanel value="settings">
          {record ? (
            <ConnectorSettings
              {...{ record, form, groups, grants, busy, progress }}
              onSave={props.onSave}
              onMove={(scope) => props.onMove(scope, row.id)}
              onProbe={() => props.onProbe(row.id)}
              onCancel={() =>
                leave(() => {
                  // The form can hold changes without being dirty, as when a field was typed back
                  // to its stored value. Dropping them here ends the editing in that case too.
                  form.drop();
                  props.onGiveUp();
                })
              }
            />
          ) : (
            <AdminEmpty>{NO_RECORD}</AdminEmpty>
          )}
        </TabPanel>
        <TabPanel value="access">
          {record ? (
            <ConnectorAccess {...{ record, grants, groups, users, busy }} onChanged={props.onApplied} />
          ) : (
            <AdminEmpty>{NO_RECORD}</AdminEmpty>
          )}
        </TabPanel>
      </Tabs>
      {question}
    </div>
  );
}

/**
 * Takes the two types from the page's props, so that they can't drift apart; `onBack` is declared
 * anew because the head gets the guarded one.
 */
interface ConnectorHeadProps extends Pick<ConnectorPageProps, 'row' | 'action'> {
  readonly onBack: () => void;
}

/**
 * Draws from the row alone, so it is complete even where there is no record. A failed probe adds a
 * badge beside the state and doesn't replace it.
 */
function ConnectorHead({ row, action, onBack }: ConnectorHeadProps) {
  return (
    <header className="flex flex-col items-start gap-3">
      <Button
        size="small"
        aria-label="Коннекторы. Назад к списку коннекторов"
        onClick={onBack}
        className="-ml-2.5 text-muted-foreground hover:text-foreground"
      >
        <ArrowLeft aria-hidden="true" size={16} />
        Коннекторы
      </Button>
      <div className="flex w-full items-center gap-3">
        <ConnectorAvatar name={row.name} large />
        <div className="min-w-0 flex-1">
          <div className="flex flex-wrap items-center gap-x-2 gap-y-1">
            <h3 className="font-semibold wrap-anywhere">{row.name}</h3>
            <StatusPill row={row} />
            {row.health === 'probe_failed' && <AdminBadge tone="warn">{PROBE_FAILED_BADGE}</AdminBadge>}
          </div>
          <p className="text-small text-muted-foreground">{row.subtitle}</p>
        </div>
        {action}
      </div>
    </header>
  );
}

/** In the place of tools where there are none. */
function emptyToolsWords({ state }: Pick<ConnectorRow, 'state'>, canManage: boolean): string {
  // These two states come first because the check for anything but active and shared, further
  // down, would take them in and promise tools after connecting.
  if (state === 'foreign' || state === 'broken')
    return 'Инструментов пока нет: их список снимается с сервиса удачной проверкой.';
  // Also has to stand before that wider check, or a connector that is switched off would be told
  // of as one not connected yet.
  if (state === 'disabled') return 'Коннектор выключен — инструменты не выдаются, пока он не включён.';
  // Catches every state not named so far, so a new state in which the connector works has to be
  // added here, or it will read as not connected.
  if (state !== 'active' && state !== 'shared') return 'Инструментов пока нет: список появится после подключения.';
  // Only active and shared get this far. With 'shared' and no right to manage, the person reads
  // that an administrator approves the tools; with the right, that a successful check comes first
  // and approval after it.
  return canManage
    ? 'Инструментов пока нет: их список снимается с сервиса удачной проверкой — после неё одобрите нужные.'
    : 'Одобренных инструментов пока нет — их одобряет администратор сервера.';
}
