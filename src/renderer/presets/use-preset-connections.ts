import { createContext, useContext, useEffect, useEffectEvent, useMemo } from 'react';
import type { PresetDocument } from '../../contract/presets.ts';
import {
  CEILING_NOTE,
  connecting,
  connectWords,
  expiredWaits,
  finishedWaits,
  startedWait,
  WAIT_POLL_MS,
  withoutRows,
  withoutWaits,
} from '../connectors/connect-waits.ts';
import type { ConnectorList, ConnectorView } from '../connectors/connector-list.ts';
import { bridge } from '../page-bridge.ts';
import { useSelected } from '../state/observable.ts';
import { engineEventHub } from '../turn/following/engine-event-hub.ts';
import type { ConnectorRefusal } from '../turn/steps/failure-reason.ts';
import { type PresetConnectionsState, presetConnections, refusedViews } from './preset-connections.ts';

/** How a chat's preset stands with the connectors that it needs. */
export interface PresetConnectionsSource {
  readonly state: PresetConnectionsState | null;
  /** Connectors whose sign-in is awaited, by their ids. */
  readonly waiting: ReadonlySet<string>;
  /** Those whose sign-in is only being started. */
  readonly starting: ReadonlySet<string>;
  noteFor(id: string): string | null;
  /** A connector has refused the agent. */
  refused(refusal: Pick<ConnectorRefusal, 'kind' | 'slug'>): void;
  /** False where nothing here can ask for the key that one needs. */
  canConnect(id: string): boolean;
  connect(id: string): void;
}

const NOTHING: PresetConnectionsSource = {
  state: null,
  waiting: new Set(),
  starting: new Set(),
  noteFor: () => null,
  refused() {},
  canConnect: () => false,
  connect() {},
};

const SourceContext = createContext(NOTHING);

export const PresetConnectionsProvider = SourceContext.Provider;

export const usePresetConnectionsSource = (): PresetConnectionsSource => useContext(SourceContext);

/** Watches the connectors of a preset, and has the person sign in to them. */
export function usePresetConnections(
  preset: PresetDocument | null,
  connectors: ConnectorList,
  openKeyForm: ((id: string) => void) | null,
): PresetConnectionsSource {
  const views = useSelected(connectors, (state) => state.views);
  const { waits, starting, note } = useSelected(connecting, (state) => state);
  const slugs = preset?.connectors.join('\n') ?? null;
  const reread = useEffectEvent(() => void connectors.reread().catch(() => {}));

  useEffect(() => {
    if (slugs === null) return;
    reread();
    const end = new AbortController();
    addEventListener('focus', reread, end);
    const stop = engineEventHub().subscribe(({ type }) => type === 'session.idle' && reread());
    return () => {
      end.abort();
      stop();
    };
  }, [slugs]);

  const isWaiting = waits.size > 0;
  useEffect(() => {
    if (!isWaiting) return;
    const timer = setInterval(() => {
      endExpired();
      reread();
    }, WAIT_POLL_MS);
    return () => clearInterval(timer);
  }, [isWaiting]);

  useEffect(() => {
    const finished = finishedWaits(waits, views);
    if (finished.length > 0) connecting.set({ waits: withoutWaits(waits, finished) });
    const left = withoutRows(note, views);
    if (left !== note) connecting.set({ note: left });
  }, [waits, views, note]);

  const state = useMemo(() => presetConnections(preset, views), [preset, views]);
  return useMemo(() => {
    const viewOf = (id: string) => connectors.state.views.find((known) => known.id === id);
    return {
      state,
      waiting: new Set(waits.keys()),
      starting,
      noteFor: (id) => (note?.ids.includes(id) ? note.words : null),
      refused(refusal) {
        const after = refusedViews(connectors.state.views, refusal, slugs?.split('\n') ?? []);
        if (after === null) return;
        connectors.replace(after);
        connectors.reread().catch(() => {});
      },
      canConnect: (id) => openKeyForm !== null || !viewOf(id)?.personalAccess,
      connect(id) {
        const view = viewOf(id);
        if (view?.personalAccess) openKeyForm?.(id);
        else if (view) void signIn(view);
      },
    };
  }, [state, waits, starting, note, slugs, connectors, openKeyForm]);
}

function endExpired(): void {
  const { waits } = connecting.state;
  const ids = expiredWaits(waits, Date.now());
  if (ids.length === 0) return;
  connecting.set({ waits: withoutWaits(waits, ids), note: { ids, words: CEILING_NOTE, fades: 'connected' } });
}

/** The person goes on at the service; the list of connectors tells when they have done it. */
async function signIn({ id }: ConnectorView): Promise<void> {
  const { epoch, starting } = connecting.state;
  if (starting.has(id)) return;
  connecting.set({ note: null, starting: new Set([...starting, id]) });
  const started = await bridge()
    .connectors.connect(id)
    .catch(() => ({ ok: false as const, code: 'internal_error' }));
  const now = connecting.state;
  if (now.epoch !== epoch) return;
  connecting.set({ starting: new Set([...now.starting].filter((other) => other !== id)) });
  if (started.ok) connecting.set({ waits: startedWait(now.waits, id, Date.now(), started.expiresAt) });
  else connecting.set({ note: { ids: [id], words: connectWords(started.code) } });
}
