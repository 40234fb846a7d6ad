/*
 * Joins a preset with the connector list and the shared state of sign-ins, and offers the result
 * through a React context. The list is reread when the preset's connectors change, when the window
 * gets focus and when a session goes idle; the rows are derived from its views. A refusal takes a
 * shorter way: it patches the list at once and then rereads it.
 */
import { createContext, useContext, useEffect, useEffectEvent, useMemo } from 'react';
import type { PresetDocument } from '../../contract/presets.ts';
import { connecting } from '../connectors/connect-waits.ts';
import type { ConnectorList } from '../connectors/connector-list.ts';
import type { ConnectorRefusal } from '../connectors/connector-refusal.ts';
import { engineEventHub } from '../engine/engine-event-hub.ts';
import { useSelected } from '../state/observable.ts';
import { type PresetConnectionsState, presetConnections, refusedViews } from './preset-connections.ts';

/** How a chat's preset stands with the connectors that it needs. */
export interface PresetConnectionsSource {
  readonly state: PresetConnectionsState | null;
  /** Connectors whose sign-in is awaited, by their ids. */
  readonly waiting: ReadonlySet<string>;
  /** Those whose sign-in is only being started. */
  readonly starting: ReadonlySet<string>;
  /**
   * One note can concern several connectors: each id in it gets the same words, any other id null.
   */
  noteFor(id: string): string | null;
  /** A connector has refused the agent. */
  refused(refusal: Pick<ConnectorRefusal, 'kind' | 'slug'>): void;
  connect(id: string, onRefused?: () => void): void;
}

/**
 * Stands in where there is no provider, so readers of the context needn't check for a missing
 * source.
 */
const NOTHING: PresetConnectionsSource = {
  state: null,
  waiting: new Set(),
  starting: new Set(),
  noteFor: () => null,
  refused() {},
  connect() {},
};

const SourceContext = createContext(NOTHING);

export const PresetConnectionsProvider = SourceContext.Provider;

export const usePresetConnectionsSource = (): PresetConnectionsSource => useContext(SourceContext);

/** Watches the connectors of a preset. */
export function usePresetConnections(
  preset: PresetDocument | null,
  connectors: ConnectorList,
  connect: PresetConnectionsSource['connect'],
): PresetConnectionsSource {
  const views = useSelected(connectors, (state) => state.views);
  const { waits, starting, note } = useSelected(connecting, (state) => state);
  // A string compares by value, so a new preset object with the same connectors doesn't restart
  // the effect below. Null without a preset, and then nothing is watched.
  const slugs = preset?.connectors.join('\n') ?? null;
  const reread = useEffectEvent(() => void connectors.reread());

  useEffect(() => {
    if (slugs === null) return;
    reread();
    const end = new AbortController();
    // The controller itself serves as the options: its signal property takes the listener off on
    // abort.
    addEventListener('focus', reread, end);
    const stop = engineEventHub().subscribe(({ type }) => type === 'session.idle' && reread());
    return () => {
      end.abort();
      stop();
    };
  }, [slugs]);

  const state = useMemo(() => presetConnections(preset, views), [preset, views]);
  return useMemo(() => {
    return {
      state,
      waiting: new Set(waits.keys()),
      starting,
      noteFor: (id) => (note?.ids.includes(id) ? note.words : null),
      refused(refusal) {
        // Read from the list at the moment of the call, not from the views of the last render.
        const after = refusedViews(connectors.state.views, refusal, slugs?.split('\n') ?? []);
        if (after === null) return;
        connectors.replace(after);
        void connectors.reread();
      },
      connect,
    };
  }, [state, waits, starting, note, slugs, connectors, connect]);
}
