import { mergeClasses } from '../merge-classes.ts';

interface AdminNoticeProps {
  readonly message: string | null;
  readonly tone?: 'error' | 'ok';
}

/**
 * What came of the last thing that was done; takes no room while there is nothing to say. It stays in view while its
 * list is scrolled: at the end of a long one it shows up without moving what was just pressed.
 */
export function AdminNotice({ message, tone = 'error' }: AdminNoticeProps) {
  if (message === null) return null;
  return (
    <div className="sticky -inset-y-3 z-10 rounded-control bg-card shadow-raised">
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
    </div>
  );
}
