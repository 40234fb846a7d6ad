import type { ConnectorDraft } from './connector-draft.ts';

/** What the form calls the texts of a connector. */
export const TEXT_LABELS = {
  name: 'Название для сотрудников',
  slug: 'Ярлык',
  description: 'Назначение (необязательно)',
  url: 'Адрес сервиса MCP',
  headerNames: 'Заголовки для ключа (через запятую)',
  timeoutMs: 'Сколько ждать ответа, мс (необязательно)',
  oauthClientId: 'Клиент OAuth: идентификатор',
  oauthScope: 'Права, которые запрашивать (необязательно)',
  oauthAuthorizationEndpoint: 'Адрес выхода на вход (необязательно)',
  oauthTokenEndpoint: 'Адрес обмена на токен (необязательно)',
} as const satisfies Partial<Record<keyof ConnectorDraft, string>>;

export const CHOICE_LABELS = {
  authMode: 'Как аутентифицироваться у сервиса',
  scheme: 'Как человек получает доступ',
  schemeFields: 'Что вводит человек',
  scopeOption: 'Чьё это',
  enabled: 'Виден сотрудникам',
} as const satisfies Partial<Record<keyof ConnectorDraft, string>>;

export const SECRET_LABELS = {
  secret: 'Ключ для общего доступа',
  oauthClientSecret: 'Клиент OAuth: секрет',
} as const satisfies Partial<Record<keyof ConnectorDraft, string>>;
