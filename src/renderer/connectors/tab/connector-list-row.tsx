/*
 * Lays out one list row: avatar, name, state pill, a badge for a failed probe, subtitle, and
 * whatever action the caller passes in. Only the name is a real button; its `after` layer is
 * stretched over the whole `li`, so a press elsewhere in the row reaches `onOpen`.
 */
import type { ReactNode } from 'react';
import { AdminBadge } from '../../kit/settings/admin-list.tsx';
import { ConnectorAvatar } from '../connector-avatar.tsx';
import { type ConnectorRow, PROBE_FAILED_BADGE } from '../rows/connector-rows.ts';
import { StatusPill } from '../rows/status-pill.tsx';

interface ConnectorListRowProps {
  readonly row: ConnectorRow;
  /**
   * Comes after the stretched layer and has to be positioned itself to lie above it, as the
   * `relative` wrapper of `ConnectorActionControl` is; otherwise its presses would open the page.
   */
  readonly action: ReactNode;
  readonly onOpen: () => void;
}

/**
 * Finds the name button again when the focus returns from that connector's page.
 */
export const nameSelector = (id: string) => `[data-connector-name="${CSS.escape(id)}"]`;

/** A connector in the list. A press anywhere but on its action opens its page. */
export function ConnectorListRow({ row, action, onOpen }: ConnectorListRowProps) {
  const { id, name, health, subtitle } = row;
  return (
    <li className="relative -mx-2 flex items-center gap-3 rounded-control px-2 py-2.5 transition-colors hover:bg-muted/50">
      <ConnectorAvatar name={name} />
      <div className="min-w-0 flex-1">
        <div className="flex flex-wrap items-center gap-x-2 gap-y-1">
          <button
            type="button"
            data-connector-name={id}
            title={name}
            onClick={onOpen}
            className="truncate rounded-control font-medium outline-none after:absolute after:inset-0 after:rounded-control focus-visible:after:outline-2 focus-visible:after:outline-primary"
          >
            {name}
          </button>
          <StatusPill row={row} />
          {health === 'probe_failed' && <AdminBadge tone="warn">{PROBE_FAILED_BADGE}</AdminBadge>}
        </div>
        <p title={subtitle} className="line-clamp-2 text-small text-pretty text-muted-foreground">
          {subtitle}
        </p>
      </div>
      {action}
    </li>
  );
}
