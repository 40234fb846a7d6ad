import { toolsCount } from '../../wording/tool-approval.ts';
import { WAITING_HINT } from '../connect-waits.ts';
import { type ConnectedState, type ConnectorView, connectedState } from '../connector-list.ts';
import type { ConnectorRecord } from '../connector-records.ts';

export type RowState =
  | ConnectedState
  /** The person is signing in at the service. */
  | 'waiting'
  /** Others have it; only an administrator sees it. */
  | 'foreign'
  /** It is for everybody, and its service has never answered. */
  | 'broken'
  /** Nobody has it. */
  | 'disabled';

/** A connector as the list of connectors shows it. */
export interface ConnectorRow extends Pick<ConnectorView, 'id' | 'name' | 'description' | 'tools'> {
  readonly state: RowState;
  readonly section: ConnectorSection;
  readonly access: 'key' | 'oauth';
  readonly health: Health;
  readonly subtitle: string;
}

type ConnectorSection = 'attention' | 'idle' | 'connected';
type Health = 'ok' | 'probe_failed';

export type RowIntent = 'connect' | 'renew' | 'cancel' | 'disconnect';

const KEY_SET = 'ключ задан';
export const PROBE_FAILED_BADGE = 'Проба не прошла';

/** `managed` is null for whoever doesn't manage connectors, and where the administration couldn't tell. */
export function connectorRows(
  visible: readonly ConnectorView[],
  managed: readonly ConnectorRecord[] | null,
  waiting: ReadonlySet<string> = new Set(),
): readonly ConnectorRow[] {
  const records = new Map(managed?.map((record) => [record.id, record]));
  const ids = new Set(visible.map(({ id }) => id));
  const others = managed?.filter(({ id }) => !ids.has(id)) ?? [];
  return [
    ...visible.map((view) => rowOfView(view, records.get(view.id), waiting.has(view.id))),
    ...others.map(rowOfRecord),
  ];
}

function rowOfView(view: ConnectorView, record: ConnectorRecord | undefined, awaited: boolean): ConnectorRow {
  const { id, name, description, tools, personalAccess, connection } = view;
  const settled = connectedState(view);
  const row = {
    ...{ id, name, description, tools, state: waitingState(settled, awaited), health: healthOf(record) },
    access: personalAccess ? ('key' as const) : ('oauth' as const),
  };
  return {
    ...row,
    section: sectionOf(settled),
    subtitle: subtitleOf(row, personalAccess !== undefined && connection.valuesSet === true),
  };
}

function rowOfRecord(record: ConnectorRecord): ConnectorRow {
  const { id, name, description } = record;
  const row = { id, name, description, tools: [], state: unlistedState(record), health: healthOf(record) };
  return { ...row, section: 'idle', access: 'oauth', subtitle: subtitleOf(row) };
}

function unlistedState({ enabled, scope, probeError }: ConnectorRecord): RowState {
  if (!enabled) return 'disabled';
  // One that is for everybody isn't kept from anybody by its department.
  return scope.kind === 'box' && probeError !== null ? 'broken' : 'foreign';
}

const waitingState = (state: ConnectedState, awaited: boolean): RowState =>
  awaited && (state === 'not_connected' || state === 'expired') ? 'waiting' : state;

/** One that nobody has connected yet can't be tried: that is no failure. */
const healthOf = (record: ConnectorRecord | undefined): Health => (record?.probeError ? 'probe_failed' : 'ok');

function sectionOf(state: RowState): ConnectorSection {
  if (state === 'expired' || state === 'key_rejected' || state === 'needs_update') return 'attention';
  return state === 'active' || state === 'shared' ? 'connected' : 'idle';
}

const STATE_WORDS: Partial<Record<RowState, string>> = {
  waiting: WAITING_HINT,
  // biome-ignore-start lint/style/useNamingConvention: states of the server
  key_rejected: 'Сервис не принял ключ — введите его заново',
  needs_update: 'Администратор изменил настройки — введите данные заново',
  // biome-ignore-end lint/style/useNamingConvention: as above
  disabled: 'Выключен — сотрудники его не видят',
  foreign: 'Выдан не вашему отделу — вы видите его как администратор',
  broken: 'Не работает — сотрудники его не видят',
};

type DescribedRow = Pick<ConnectorRow, 'state' | 'health' | 'description' | 'tools'>;

/** `keySet`: the server keeps what the person has typed in. */
function subtitleOf({ state, health, description, tools }: DescribedRow, keySet = false): string {
  const parts = [description, keySet && state === 'active' && KEY_SET, toolsWords(state, tools.length)];
  const words = STATE_WORDS[state] ?? parts.filter(Boolean).join(' · ');
  return health === 'probe_failed' ? `${words} · последняя проверка не прошла` : words;
}

function toolsWords(state: RowState, count: number): string {
  if (count > 0) return toolsCount(count);
  return state === 'active' || state === 'shared'
    ? 'одобренных инструментов пока нет'
    : 'список появится после подключения';
}

const SECTIONS = [
  ['attention', 'Нужно внимание'],
  ['idle', 'Не подключены'],
  ['connected', 'Подключены'],
] as const;

/** In the order in which they are shown, without the empty ones. */
export const connectorSections = (rows: readonly ConnectorRow[]) =>
  SECTIONS.map(([key, title]) => ({ key, title, rows: rows.filter(({ section }) => section === key) })).filter(
    (section) => section.rows.length > 0,
  );

const BADGES = {
  // biome-ignore-start lint/style/useNamingConvention: states of the server
  shared: { label: 'Общий доступ', tone: 'ok' },
  active: { label: 'Подключён', tone: 'ok' },
  waiting: { label: 'Ждём подтверждения', tone: 'warn' },
  expired: { label: 'Доступ истёк', tone: 'warn' },
  key_rejected: { label: 'Ключ не принят', tone: 'bad' },
  needs_update: { label: 'Нужно обновить данные', tone: 'warn' },
  not_connected: { label: 'Не подключён', tone: 'muted' },
  foreign: { label: 'Выдан не вам', tone: 'muted' },
  broken: { label: 'Не работает', tone: 'bad' },
  disabled: { label: 'Выключен', tone: 'muted' },
  // biome-ignore-end lint/style/useNamingConvention: as above
} as const satisfies Record<RowState, { readonly label: string; readonly tone: 'ok' | 'warn' | 'bad' | 'muted' }>;

export const stateBadge = (state: RowState) => BADGES[state];

interface RowActionItem {
  readonly label: string;
  readonly intent: RowIntent;
}

/** What a press does for one that doesn't work. */
export const CONNECT_LABELS: Partial<Record<RowState, string>> = {
  // biome-ignore-start lint/style/useNamingConvention: states of the server
  not_connected: 'Подключить',
  expired: 'Подключить заново',
  key_rejected: 'Подключить заново',
  needs_update: 'Обновить данные',
  // biome-ignore-end lint/style/useNamingConvention: as above
};

export const REPLACE_KEY = 'Заменить ключ';

/** One button, several things in a menu, or nothing. */
export function rowAction({ state, access }: Pick<ConnectorRow, 'state' | 'access'>): readonly RowActionItem[] {
  if (state === 'waiting') return [{ label: 'Отменить', intent: 'cancel' }];
  if (state === 'active') {
    return [
      { label: access === 'key' ? REPLACE_KEY : 'Подключить заново', intent: 'renew' },
      { label: 'Отключить', intent: 'disconnect' },
    ];
  }
  const label = CONNECT_LABELS[state];
  return label === undefined ? [] : [{ label, intent: 'connect' }];
}
