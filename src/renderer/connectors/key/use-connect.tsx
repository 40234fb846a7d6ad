import { type ReactNode, useCallback, useState } from 'react';
import { type ConnectorList, type ConnectorView, connectedState } from '../connector-list.ts';
import { signIn, submitKey } from '../person-connections.ts';
import { ConnectorKeyDialog } from './connector-key-dialog.tsx';

interface Connect {
  /**
   * Asks for a key, or sends the person to the service's own sign-in, as the connector wants it. `onRefused` is for whoever
   * doesn't show why that failed.
   */
  readonly connect: (id: string, onRefused?: () => void) => void;
  /** For whoever draws the screen. */
  readonly keyDialog: ReactNode;
}

/** Lets a screen connect the person to services. */
export function useConnect(connectors: ConnectorList, returnFocus: () => void): Connect {
  // As it was when the dialog opened: a newer list must not change the fields under the person's hands.
  const [asked, ask] = useState<ConnectorView | null>(null);
  const connect = useCallback(
    (id: string, onRefused?: () => void) => {
      const view = connectors.state.views.find((known) => known.id === id);
      if (view?.personalAccess) ask(view);
      else if (view) void signIn(view).then((started) => started || onRefused?.());
    },
    [connectors],
  );
  return {
    connect,
    keyDialog: asked?.personalAccess && (
      <ConnectorKeyDialog
        name={asked.name}
        fields={asked.personalAccess.fields}
        state={connectedState(asked)}
        onSubmit={(values) => submitKey(connectors, asked.id, values)}
        onClose={() => ask(null)}
        returnFocus={returnFocus}
      />
    ),
  };
}
