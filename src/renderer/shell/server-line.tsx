/*
 * Shows which server the sign-in goes to and how it is doing, as a coloured dot beside the host.
 * Both tables are keyed by `ServerStatus`, so a new status won't compile until it has a text and a
 * colour.
 */
import { hostOf } from './host-of.ts';
import type { ServerStatus } from './use-server-check.ts';

const STATUS_TEXT: Record<ServerStatus, string> = {
  checking: 'проверяем…',
  ok: 'отвечает',
  down: 'не отвечает',
};

const STATUS_COLOUR: Record<ServerStatus, string> = {
  checking: 'bg-muted-foreground animate-breathe',
  ok: 'bg-positive',
  down: 'bg-destructive',
};

export function ServerLine({ origin, locked, status }: { origin: string; locked: boolean; status: ServerStatus }) {
  return (
    <p className="flex items-center justify-center gap-2 text-small text-muted-foreground">
      <StatusDot status={status} />
      <span>{hostOf(origin)}</span>
      {locked && <span>· Адрес задан администратором</span>}
    </p>
  );
}

/**
 * The status is in words only here, as the dot's accessible name and its tooltip.
 */
function StatusDot({ status }: { status: ServerStatus }) {
  return (
    <span
      role="img"
      aria-label={STATUS_TEXT[status]}
      title={STATUS_TEXT[status]}
      data-status={status}
      className={`size-2 shrink-0 rounded-full ${STATUS_COLOUR[status]}`}
    />
  );
}
