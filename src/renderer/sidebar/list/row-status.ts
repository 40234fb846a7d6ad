/*
 * Reduces what is known of a chat to one status, and a status to the Russian text for it. The
 * conditions are tested in order and the first that holds wins, so moving a line changes the
 * priority.
 */
import type { LiveView } from '../../live/live-state.ts';
import { permissionAction } from '../../permissions/permission-action.ts';

export type RowStatus =
  | { readonly kind: 'error' }
  | { readonly kind: 'awaiting'; readonly reason: 'permission' | 'question' | 'files' }
  | { readonly kind: 'running'; readonly retry: boolean; readonly browser: boolean }
  /** There is an answer that the person hasn't seen. */
  | { readonly kind: 'ready' }
  | { readonly kind: 'idle' };

interface KnownOfChat {
  /** Null for a chat that isn't on this device. */
  readonly live: LiveView | null;
  readonly serverUnread: boolean;
  readonly open: boolean;
}

/** What a chat's row says of it, the most pressing first. */
export function rowStatus({ live, serverUnread, open }: KnownOfChat): RowStatus {
  // Without a live view there is only the server's unread flag to go by, and an open chat counts
  // as read.
  if (!live) return { kind: !open && serverUnread ? 'ready' : 'idle' };
  const { status, hasError, acked, browserActive, localUnread } = live;
  // An acknowledged error falls through to the checks below: a chat that is running again shows as
  // running, not as failed.
  if (hasError && !acked) return { kind: 'error' };
  if (status === 'awaiting-permission' && !acked) return { kind: 'awaiting', reason: 'permission' };
  if (status === 'awaiting-question' && !acked) return { kind: 'awaiting', reason: 'question' };
  if (status === 'awaiting-files' && !acked) return { kind: 'awaiting', reason: 'files' };
  // Acknowledging doesn't hide work under way, unlike errors and requests.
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

export function statusLabel(status: RowStatus, permissionKind: string | null = null): string {
  switch (status.kind) {
    case 'error':
      return 'Ответ прервался ошибкой';
    case 'awaiting': {
      // The action is added only when one is known: "edit" gives «Ждёт разрешения: изменить файл»,
      // while "task" leaves the plain text.
      const action =
        status.reason === 'permission' && permissionKind !== null ? permissionAction(permissionKind) : null;
      return AWAITED[status.reason] + (action === null ? '' : `: ${action}`);
    }
    case 'running':
      if (status.retry) return 'Повторяет попытку: модель не отвечает';
      return status.browser ? 'Работает в браузере' : 'Работает';
    case 'ready':
      return 'Новый ответ';
    case 'idle':
      return 'Ничего нового';
  }
}
