import { AdminNotice } from '../../kit/settings/admin-notice.tsx';
import { SESSION_GONE, UNREACHABLE } from '../../wording/catalogue-refusals.ts';
import type { RowNote } from '../connect-waits.ts';

export const SESSION_NOTE = 'Сессия закончилась — войдите заново; ожидание подтверждения снято';
const OFFLINE_NOTE =
  'Связь с сервером потеряна — показан прежний список, и инструменты коннекторов сейчас не доезжают до ассистента';

/** Why a list that is still shown may have changed since. */
function quietNote(failure: string): string {
  if (failure === SESSION_GONE) return SESSION_NOTE;
  return failure === UNREACHABLE ? OFFLINE_NOTE : `${failure} — показан прежний список`;
}

interface ConnectorNotesProps {
  /** Why the person's own list couldn't be read anew. */
  readonly own: string | null;
  /** The administrator's list. */
  readonly managed: { readonly value: unknown; readonly failure: string | null };
  /** What came of the latest change. */
  readonly notice: string | null;
  /** What came of the latest connection. */
  readonly note: RowNote | null;
}

/** Stays in view: what it tells may have happened at the lower end of the list. */
export function ConnectorNotes({ own, managed, notice, note }: ConnectorNotesProps) {
  const isPartial = managed.failure !== null && managed.value === null;
  const failures = new Set([
    isPartial && `Записи, которые не работают, не приехали: ${managed.failure}`,
    !isPartial && managed.failure !== null && quietNote(managed.failure),
    own !== null && quietNote(own),
    notice,
  ]);
  return (
    <div className="sticky -top-5 z-10 -mx-2 -mt-5 -mb-3 flex flex-col gap-2 bg-card px-2 pt-5 pb-3 empty:hidden">
      {[...failures].map((words) => words && <AdminNotice key={words} message={words} />)}
      {note && !note.fades && <AdminNotice message={note.words} />}
      {/* What fades by itself tells of no failure. */}
      {note?.fades && (
        <p role="status" className="rounded-control border border-border bg-muted/60 px-3 py-2 text-small">
          {note.words}
        </p>
      )}
    </div>
  );
}
