import { ownEntry } from '../../contract/json-object.ts';
import { createObservable } from '../state/observable.ts';
import type { ConnectorView } from './connector-list.ts';

export const WAIT_POLL_MS = 3000;
const WAIT_CEILING_MS = 600_000;

export const CEILING_NOTE =
  'Подтверждения не дождались. Если вы всё же подтвердили вход, откройте список заново; если нет — нажмите «Подключить» ещё раз.';

export const CANCEL_NOTE =
  'Ожидание снято в окне. На стороне сервиса ничего не отменено: если вы уже подтвердили вход, подключение состоится — откройте список заново.';

export const WAITING_HINT = 'Продолжите подтверждение в браузере';

/** The person signs in at the service, in a browser of their own: only a newer list of connectors tells that it is done. */
export interface ConnectWait {
  /** When it is given up. */
  readonly until: number;
  /** When the connection was made that is being renewed. */
  readonly since: string | null;
}

export type ConnectWaits = ReadonlyMap<string, ConnectWait>;

/** What there is to say of some connectors. */
export interface RowNote {
  readonly ids: readonly string[];
  readonly words: string;
  /** It goes once they are connected, or once that has happened again; a failure doesn't go by itself. */
  readonly fades?: 'connected' | 'renewed';
  /** When the connection was made that is being renewed. */
  readonly since?: string | null;
}

interface Connecting {
  readonly waits: ConnectWaits;
  /** Those whose sign-in is only being started. */
  readonly starting: ReadonlySet<string>;
  readonly note: RowNote | null;
}

/** Outlives every screen: whoever shows connectors shows the same. */
export const connecting = createObservable<Connecting>({ waits: new Map(), starting: new Set(), note: null });

/** To be called when the list is left: whoever opens it again finds there what has come of it, and no old failure. */
export function forgetReadNote(): void {
  const { note, waits } = connecting.state;
  if (!note?.ids.some((id) => waits.has(id))) connecting.set({ note: null });
}

export function startedWait(
  waits: ConnectWaits,
  id: string,
  now: number,
  expiresAt: string | null,
  since: string | null = null,
): ConnectWaits {
  const ceiling = now + WAIT_CEILING_MS;
  const expiry = Date.parse(expiresAt ?? '');
  return new Map(waits).set(id, { until: expiry > now && expiry < ceiling ? expiry : ceiling, since });
}

export function withoutWaits(waits: ConnectWaits, ids: readonly string[]): ConnectWaits {
  return new Map([...waits].filter(([id]) => !ids.includes(id)));
}

export function expiredWaits(waits: ConnectWaits, now: number): readonly string[] {
  return [...waits].flatMap(([id, { until }]) => (now > until ? id : []));
}

/** Those that a newer list of connectors has ended. */
export function finishedWaits(waits: ConnectWaits, views: readonly ConnectorView[]): readonly string[] {
  return [...waits].flatMap(([id, { since }]) => {
    const view = views.find((known) => known.id === id);
    if (view?.authMode !== 'per_user') return id;
    const { status, connectedAt } = view.connection;
    return status === 'active' && (since === null || connectedAt !== since) ? id : [];
  });
}

/** The note without the connectors that it no longer speaks of. */
export function withoutRows(note: RowNote | null, views: readonly ConnectorView[]): RowNote | null {
  if (!note?.fades) return note;
  const { fades, since = null } = note;
  const isOver = ({ connection: { status, connectedAt } }: ConnectorView) =>
    status === 'active' && (fades === 'connected' || connectedAt !== since);
  const ids = note.ids.filter((id) => !views.some((view) => view.id === id && isOver(view)));
  if (ids.length === note.ids.length) return note;
  return ids.length === 0 ? null : { ...note, ids };
}

const CONNECT_WORDS: Readonly<Record<string, string>> = {
  // biome-ignore-start lint/style/useNamingConvention: codes of the server
  not_found: 'Коннектор не найден — возможно, его убрали',
  not_per_user: 'Коннектор общий: личное подключение ему не нужно',
  oauth_not_configured: 'Личный вход не настроен: у коннектора нет клиента OAuth',
  oauth_metadata_unavailable: 'Сервис не рассказал, куда вести человека на вход',
  secret_storage_unavailable: 'Серверу негде хранить доступ: хранилище ключей недоступно',
  no_authorize_url: 'Сервер не назвал адрес, по которому идти подтверждать',
  browser_refused: 'Браузер не открылся — откройте его и попробуйте снова',
  unreachable: 'Сервер недоступен',
  internal_error: 'Окно не смогло начать подключение — попробуйте ещё раз',
  no_session: 'Сессия закончилась — войдите заново',
  static_access: 'Подключение по ключу в этой версии приложения пока недоступно',
  // biome-ignore-end lint/style/useNamingConvention: as above
};

export function connectWords(code: string, otherwise = 'Подключиться не удалось'): string {
  const status = /^http_(\d{3})$/.exec(code)?.[1];
  return ownEntry(CONNECT_WORDS, code) ?? (status ? `Сервер ответил ошибкой ${status}` : `${otherwise}: ${code}`);
}

export const disconnectWords = (code: string): string =>
  code === 'internal_error'
    ? 'Окно не смогло отключить — попробуйте ещё раз'
    : connectWords(code, 'Отключить не удалось');
