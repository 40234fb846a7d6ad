/*
 * Lists the preset's connectors that still need an action and lets the user start each connection.
 * The tile and its rows read one shared source, so a row changes as its id enters or leaves
 * `waiting` and `starting`. When a row goes, the focus may pass to the composer.
 */
import LoaderCircle from 'lucide-react/icons/loader-circle';
import Plug from 'lucide-react/icons/plug';
import { useEffect } from 'react';
import { ConnectorAvatar } from '../connectors/connector-avatar.tsx';
import { Button } from '../kit/button.tsx';
import { focusComposer } from '../kit/focus-composer.ts';
import { focusTaken } from '../kit/focus-return.ts';
import type { PresetConnectionRow } from './preset-connections.ts';
import { usePresetConnectionsSource } from './use-preset-connections.ts';

const WAITING_BADGE = 'Ждём подтверждения в браузере';

/** The connectors of a preset that don't work yet. */
export function PresetConnectionsTile() {
  const { state } = usePresetConnectionsSource();
  // A null `action` means that nothing is left to do for the connector. Without a state there are
  // no rows, and the tile draws nothing.
  const rows = state?.rows.filter(({ action }) => action !== null) ?? [];
  if (rows.length === 0) return null;
  return (
    <section aria-label="Подключения" className="rounded-card border border-border bg-card p-4">
      <h3 className="flex items-center gap-2 font-medium">
        <Plug aria-hidden="true" size={16} className="text-muted-foreground" />
        Подключения
      </h3>
      <p className="mt-1 text-small text-muted-foreground">
        Без них пресет будет работать хуже: ответы не опираются на ваши данные.
      </p>
      <ul className="mt-3 flex flex-col gap-3">
        {rows.map((row) => (
          <TileRow key={row.id} connection={row} />
        ))}
      </ul>
    </section>
  );
}

/** Its button goes, with the focus, once the connector works. */
function goOnWriting(): void {
  // Leaves the focus alone if something else has taken it by then.
  if (!focusTaken()) focusComposer();
}

function TileRow({ connection: { id, slug, name, label, action } }: { readonly connection: PresetConnectionRow }) {
  const { waiting, starting, noteFor, connect } = usePresetConnectionsSource();
  const isAwaited = waiting.has(id);
  // Both states turn the button off and make it spin, but only an awaited row swaps its label for
  // the waiting badge. A row that is merely starting keeps its label and red dot.
  const isBusy = isAwaited || starting.has(id);
  const note = noteFor(id);
  // Returns the function instead of calling it: React runs it as the clean-up when the row is
  // unmounted, and the empty list keeps it from running on other renders, which would pull the
  // focus away.
  useEffect(() => goOnWriting, []);
  return (
    <li data-preset-connection={slug}>
      <div className="flex items-center gap-3">
        <ConnectorAvatar name={name} />
        <div className="min-w-0 flex-1">
          <p title={name} className="truncate">
            {name}
          </p>
          <p className="flex items-center gap-1.5 text-small text-muted-foreground">
            <span
              aria-hidden="true"
              className={`size-1.5 shrink-0 rounded-full ${isAwaited ? 'bg-attention' : 'bg-destructive'}`}
            />
            {isAwaited ? WAITING_BADGE : label}
          </p>
        </div>
        <Button
          look="outline"
          size="small"
          off={isBusy}
          aria-label={isBusy ? `Ждём подключения ${name}` : `${action} ${name}`}
          onClick={() => connect(id)}
        >
          {isBusy && <LoaderCircle aria-hidden="true" size={14} className="animate-spin" />}
          {isBusy ? 'Ждём…' : action}
        </Button>
      </div>
      {note && (
        <p role="alert" className="mt-1.5 text-small text-destructive">
          {note}
        </p>
      )}
    </li>
  );
}
