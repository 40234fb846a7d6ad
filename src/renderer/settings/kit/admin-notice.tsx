import { mergeClasses } from '../../kit/merge-classes.ts';

interface AdminNoticeProps {
  readonly message: string | null;
  readonly tone?: 'error' | 'ok';
}

/** What came of the last thing that was done; takes no room while there is nothing to say. */
export function AdminNotice({ message, tone = 'error' }: AdminNoticeProps) {
  if (message === null) return null;
  return (
    <p
      role={tone === 'ok' ? 'status' : 'alert'}
      className={mergeClasses(
        'rounded-control border px-3 py-2 text-small',
        tone === 'ok'
          ? 'border-positive/40 bg-positive/8 text-positive'
          : 'border-destructive/40 bg-destructive-surface text-destructive',
      )}
    >
      {message}
    </p>
  );
}
