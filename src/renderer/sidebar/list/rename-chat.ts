import type { QueryClient } from '@tanstack/react-query';
import type { LocalSession } from '../../../shared/engine-session.ts';
import { toast } from '../../kit/toast-store.ts';
import { bridge, refusalOf } from '../../page-bridge.ts';
import { LOCAL_SESSIONS_KEY, rereadLocalSessions } from '../queries/local-sessions.ts';

/** Gives a chat of this device a title; a blank one changes nothing. What fails can be tried again as it was written. */
export async function renameChat(cache: QueryClient, session: LocalSession, text: string): Promise<void> {
  const title = text.trim();
  if (title === '') return;
  const { id, directory } = session;
  // One under way would bring the old title back.
  await cache.cancelQueries({ queryKey: LOCAL_SESSIONS_KEY }, { silent: true });
  const show = (shown: string | null, inPlaceOf?: string) =>
    cache.setQueryData<readonly LocalSession[]>(LOCAL_SESSIONS_KEY, (sessions) =>
      sessions?.map((known) => {
        const isMeant = known.id === id && (inPlaceOf === undefined || known.title === inPlaceOf);
        return isMeant ? { ...known, title: shown } : known;
      }),
    );
  show(title);
  const named = await bridge()
    .chat.setTitle({ sessionID: id, title, directory: directory ?? '' })
    .catch(refusalOf);
  // The engine may be away, and the list with it.
  if (!named.ok) show(session.title, title);
  rereadLocalSessions(cache);
  if (named.ok) return;
  toast({
    variant: 'destructive',
    title: 'Не удалось переименовать чат',
    description: named.reason,
    action: { label: 'Повторить', onClick: () => void renameChat(cache, session, text) },
  });
}
