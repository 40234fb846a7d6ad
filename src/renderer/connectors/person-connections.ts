import type { ConnectionDrop, ConnectionStart, KeySubmission } from '../../shared/connector-connection.ts';
import { bridge } from '../page-bridge.ts';
import {
  CANCEL_NOTE,
  CEILING_NOTE,
  connecting,
  connectWords,
  disconnectWords,
  expiredWaits,
  finishedWaits,
  startedWait,
  WAIT_POLL_MS,
  WAITING_HINT,
  withoutRows,
  withoutWaits,
} from './connect-waits.ts';
import type { ConnectorList, ConnectorView } from './connector-list.ts';

const UNHEARD = { ok: false, code: 'internal_error' } as const;

/**
 * Sends the person to the service's own sign-in; false when that is refused. What comes of it is awaited, and told, whatever
 * the screen shows.
 */
export async function signIn({ id, connection }: ConnectorView): Promise<boolean> {
  const { starting } = connecting.state;
  if (starting.has(id)) return true;
  connecting.set({ note: null, starting: new Set([...starting, id]) });
  const started = await bridge()
    .connectors.connect(id)
    .catch((): ConnectionStart => UNHEARD);
  const now = connecting.state;
  connecting.set({ starting: new Set([...now.starting].filter((other) => other !== id)) });
  if (!started.ok) {
    connecting.set({ note: { ids: [id], words: connectWords(started.code) } });
    return false;
  }
  const isRenewal = connection.status === 'active';
  const since = isRenewal ? connection.connectedAt : null;
  connecting.set({ waits: startedWait(now.waits, id, Date.now(), started.expiresAt, since) });
  // Its row goes on saying that it is connected.
  if (isRenewal) connecting.set({ note: { ids: [id], words: WAITING_HINT, fades: 'renewed', since } });
  return true;
}

/** Only the waiting ends: whoever has agreed at the service already is connected all the same. */
export function cancelSignIn(id: string): void {
  const waits = withoutWaits(connecting.state.waits, [id]);
  connecting.set({ waits, note: { ids: [id], words: CANCEL_NOTE, fades: 'connected' } });
}

/** Has the server try what the person has typed in, and keep it. Nothing of it stays here. */
export async function submitKey(
  connectors: ConnectorList,
  id: string,
  values: Readonly<Record<string, string>>,
): Promise<KeySubmission> {
  const answer = await bridge()
    .connectors.submitKey(id, values)
    .catch((): KeySubmission => UNHEARD);
  if (answer.ok) connecting.set({ note: null });
  // Without an answer it may have been kept, too.
  void connectors.reread();
  return answer;
}

export async function disconnect(connectors: ConnectorList, id: string): Promise<void> {
  const dropped = await bridge()
    .connectors.disconnect(id)
    .catch((): ConnectionDrop => UNHEARD);
  if (dropped.ok) connecting.set({ note: null, waits: withoutWaits(connecting.state.waits, [id]) });
  else connecting.set({ note: { ids: [id], words: disconnectWords(dropped.code) } });
  void connectors.reread();
}

/** For as long as a sign-in is awaited, looks every few seconds whether the service has let the person in. */
export function followSignIns(connectors: ConnectorList): () => void {
  let timer: ReturnType<typeof setInterval> | undefined;
  let { views } = connectors.state;

  const look = () => {
    const { waits } = connecting.state;
    const ids = expiredWaits(waits, Date.now());
    if (ids.length > 0) {
      // A connection that was to be renewed has worked all the while: that alone must not take the note away.
      const since = ids.flatMap((id) => waits.get(id)?.since ?? [])[0] ?? null;
      const fades = since === null ? 'connected' : 'renewed';
      connecting.set({ waits: withoutWaits(waits, ids), note: { ids, words: CEILING_NOTE, fades, since } });
    }
    void connectors.reread();
  };
  const lookWhileWaiting = () => {
    if (connecting.state.waits.size > 0) {
      timer ??= setInterval(look, WAIT_POLL_MS);
    } else {
      clearInterval(timer);
      timer = undefined;
    }
  };
  const takeList = () => {
    if (views === connectors.state.views) return;
    ({ views } = connectors.state);
    const { waits, note } = connecting.state;
    const finished = finishedWaits(waits, views);
    const left = withoutRows(note, views);
    if (finished.length > 0 || left !== note) {
      connecting.set({ waits: withoutWaits(waits, finished), note: left });
    }
  };

  const ends = [connecting.subscribe(lookWhileWaiting), connectors.subscribe(takeList), () => clearInterval(timer)];
  return () => {
    for (const end of ends) end();
  };
}
