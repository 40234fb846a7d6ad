import Ellipsis from 'lucide-react/icons/ellipsis';
import { useState } from 'react';
import { Button } from '../../kit/button.tsx';
import { DropdownMenu, DropdownMenuContent, DropdownMenuItem, DropdownMenuTrigger } from '../../kit/dropdown-menu.tsx';
import { type ConnectorRow, type RowIntent, rowAction } from './connector-rows.ts';

interface ConnectorActionControlProps {
  readonly row: ConnectorRow;
  /** Its sign-in is only being started. */
  readonly starting: boolean;
  /** The tab does something else, which has to end first. */
  readonly busy: boolean;
  readonly onIntent: (intent: RowIntent, row: ConnectorRow) => void;
}

/** Where the focus belongs after something was done with a connector: its row may have moved meanwhile. */
export const actionSelector = (id: string) => `[data-connector-action="${CSS.escape(id)}"] button`;

/** What the person can do about their connection: one thing, several in a menu, or nothing. */
export function ConnectorActionControl({ row, starting, busy, onIntent }: ConnectorActionControlProps) {
  const [isOpen, setOpen] = useState(false);
  const actions = rowAction(row);
  const [only] = actions;
  const isOff = starting || busy;
  if (!only) return null;
  return (
    <div data-connector-action={row.id} className="relative flex w-42 shrink-0 justify-end">
      {actions.length > 1 ? (
        <DropdownMenu open={isOpen} onOpenChange={(next) => setOpen(next && !isOff)}>
          <DropdownMenuTrigger asChild>
            <Button size="icon" off={isOff} aria-label={`Что ещё можно с «${row.name}»`}>
              <Ellipsis aria-hidden="true" size={16} />
            </Button>
          </DropdownMenuTrigger>
          <DropdownMenuContent align="end">
            {actions.map(({ label, intent }) => (
              <DropdownMenuItem
                key={intent}
                onSelect={() => onIntent(intent, row)}
                className={intent === 'disconnect' ? 'text-destructive' : ''}
              >
                {label}
              </DropdownMenuItem>
            ))}
          </DropdownMenuContent>
        </DropdownMenu>
      ) : (
        <Button
          look={only.intent === 'cancel' ? 'plain' : 'outline'}
          size="small"
          off={starting && only.intent !== 'cancel'}
          // The second press of a double click finds another button in the place of the first.
          onClick={({ detail }) => detail < 2 && onIntent(only.intent, row)}
        >
          {starting && only.intent !== 'cancel' ? 'Открываем браузер…' : only.label}
        </Button>
      )}
    </div>
  );
}
