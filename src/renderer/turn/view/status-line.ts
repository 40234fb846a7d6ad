import type { MessageStatus, ThreadMessage } from '../../thread-runtime/thread-message.ts';
import { formatDuration } from './duration.ts';

export interface StatusLineState {
  readonly kind: 'working' | 'stopped' | 'failed' | 'done';
  readonly label: string;
}

/** The one line under an answer that says what is going on, and afterwards how it went. */
export function statusLine({ content, status, metadata }: ThreadMessage): StatusLineState {
  if (status?.type === 'running') {
    return { kind: 'working', label: content.at(-1)?.type === 'text' ? 'Пишу ответ…' : 'Думаю…' };
  }
  const { sentAt, finishedAt } = metadata?.custom ?? {};
  const duration = sentAt && finishedAt ? formatDuration(finishedAt - sentAt) : null;
  if (status?.type !== 'incomplete') {
    if (!content.some((part) => part.type === 'text')) {
      return { kind: 'failed', label: 'Не удалось закончить · модель ничего не ответила' };
    }
    return { kind: 'done', label: duration === null ? 'Работал' : `Работал ${duration}` };
  }
  if (status.reason === 'cancelled') {
    return { kind: 'stopped', label: duration === null ? 'Остановлено' : `Остановлено через ${duration}` };
  }
  const reason = errorText(status);
  return { kind: 'failed', label: reason === '' ? 'Не удалось закончить' : `Не удалось закончить · ${reason}` };
}

function errorText({ error = '' }: Extract<MessageStatus, { reason: 'error' }>): string {
  return (typeof error === 'string' ? error : error.text).trim();
}
