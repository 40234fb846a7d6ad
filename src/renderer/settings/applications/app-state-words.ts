import type { LocalAppRow, LocalAppStatus } from '../../wording/local-app-wording.ts';

type Tone = 'ok' | 'warn' | 'muted';

/** The badge with its tone, and what explains it where the program's own line doesn't do. «N» is the program's name. */
const STATE_WORDS: Readonly<Record<LocalAppStatus['state'], readonly [Tone, badge: string, summary?: string]>> = {
  // biome-ignore-start lint/style/useNamingConvention: states of the programs
  on: ['ok', 'Подключён'],
  off: ['muted', 'Не подключён'],
  disabled_by_app: ['warn', 'Выключен в N', 'N выключил Orvanta после сбоя или вручную'],
  blocked_by_policy: ['warn', 'Запрещено настройками', 'Нужна помощь администратора'],
  unavailable: ['muted', 'Недоступен', 'На этом компьютере недоступен'],
  not_installed: ['muted', 'Не установлено', 'На этом компьютере не найден'],
  not_checked: ['muted', 'Не проверен', 'Откройте, чтобы проверить'],
  not_found: ['muted', 'Не найден', 'На этом компьютере не найден'],
  version_too_old: ['warn', 'Версия ниже 5.1', 'Нужна версия 5.1 или новее'],
  addon_missing: ['muted', 'Нет дополнения', 'Нужно установить дополнение'],
  online_access_needed: ['warn', 'Нужен онлайн-доступ', 'Нужно разрешение в настройках приложения'],
  no_connection: ['muted', 'Нет связи', 'Приложение не отвечает'],
  // biome-ignore-end lint/style/useNamingConvention: as above
};

const named = (text: string, name: string) => text.replace(/\bN\b/, name);

/** Null until the program's state is known. */
export function appBadge({
  app,
  status,
  failure,
}: Pick<LocalAppRow, 'app' | 'status' | 'failure'>): { readonly tone: Tone; readonly label: string } | null {
  if (failure !== null) return { tone: 'warn', label: 'Ошибка' };
  if (status === null) return null;
  const [tone, label] = STATE_WORDS[status.state];
  return { tone, label: named(label, app.name) };
}

export function appSummary({ app, status }: Pick<LocalAppRow, 'app' | 'status'>): string {
  const summary = status && STATE_WORDS[status.state][2];
  return summary ? named(summary, app.name) : app.tagline;
}

interface AppAction {
  readonly label: string;
  /** Whether it switches the program on or off. */
  readonly enable: boolean;
}

/** Null where there is nothing to switch. */
export function appAction({ app, status }: Pick<LocalAppRow, 'app' | 'status'>): AppAction | null {
  if (status === null) return null;
  const { state, registered, installByHand } = status;
  if (state === 'off') return { label: `Подключить ${app.name}`, enable: true };
  if (state === 'disabled_by_app') return { label: 'Включить снова', enable: true };
  if (state === 'on' || registered) return { label: `Отключить ${app.name}`, enable: false };
  return state === 'addon_missing' && !installByHand ? { label: 'Установить дополнение', enable: true } : null;
}
