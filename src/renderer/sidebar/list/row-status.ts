import type { LiveView } from '../../live/live-state.ts';

export type RowStatus =
  | { readonly kind: 'error' }
  | { readonly kind: 'awaiting'; readonly reason: 'permission' | 'question' | 'files' }
  | { readonly kind: 'running'; readonly retry: boolean; readonly browser: boolean }
  /** There is an answer that the person hasn't seen. */
  | { readonly kind: 'ready' }
  | { readonly kind: 'idle' };

interface KnownOfChat {
  readonly live: LiveView;
  readonly serverUnread: boolean;
  readonly open: boolean;
}

/** What a chat's row says of it, the most pressing first. */
export function rowStatus({ live, serverUnread, open }: KnownOfChat): RowStatus {
  const { status, hasError, acked, browserActive, localUnread } = live;
  if (hasError && !acked) return { kind: 'error' };
  if (status === 'awaiting-permission' && !acked) return { kind: 'awaiting', reason: 'permission' };
  if (status === 'awaiting-question' && !acked) return { kind: 'awaiting', reason: 'question' };
  if (status === 'awaiting-files' && !acked) return { kind: 'awaiting', reason: 'files' };
  if (status === 'running' || status === 'retry') {
    return { kind: 'running', retry: status === 'retry', browser: browserActive };
  }
  return { kind: !open && (serverUnread || localUnread) ? 'ready' : 'idle' };
}

const AWAITED = {
  permission: 'Ждёт разрешения',
  question: 'Ассистент задал вопрос',
  files: 'Сообщение ждёт вашего решения о файлах',
};

export function statusLabel(status: RowStatus): string {
  switch (status.kind) {
    case 'error':
      return 'Ответ прервался ошибкой';
    case 'awaiting':
      return AWAITED[status.reason];
    case 'running':
      if (status.retry) return 'Повторяет попытку: модель не отвечает';
      return status.browser ? 'Работает в браузере' : 'Работает';
    case 'ready':
      return 'Новый ответ';
    case 'idle':
      return 'Ничего нового';
  }
}
