/*
 * Draws a server's status as a small coloured dot. A colour tells a screen reader nothing, so the
 * same Russian wording serves as accessible name and tooltip.
 */
import type { ServerStatus } from './use-server-check.ts';

export const STATUS_TEXT: Readonly<Record<ServerStatus, string>> = {
  checking: 'проверяем…',
  ok: 'отвечает',
  down: 'не отвечает',
};

const STATUS_COLOUR: Readonly<Record<ServerStatus, string>> = {
  checking: 'bg-muted-foreground animate-breathe',
  ok: 'bg-positive',
  down: 'bg-destructive',
};

export function StatusDot({ status }: { status: ServerStatus }) {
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
