import { type ComponentProps, type ReactNode, useId } from 'react';
import { AdminAction, AdminRow } from './admin-list.tsx';

interface PanelRowProps extends Omit<ComponentProps<typeof AdminRow>, 'actions'> {
  readonly about: string;
  readonly busy: boolean;
  readonly isOpen: boolean;
  readonly onOpen: (isOpen: boolean) => void;
  /** What the action is called that opens the panel, and then the one that closes it. */
  readonly opener: readonly [open: string, close: string];
  /** Puts that action among the others. */
  readonly actions: (opener: ReactNode) => ReactNode;
  /** Stands between the row and the panel. */
  readonly form?: ReactNode;
  /** The panel, drawn while the row is open. */
  readonly children: ReactNode;
}

/** A row of a list that opens a panel under it. */
export function PanelRow({ about, busy, isOpen, onOpen, opener, actions, form, children, ...row }: PanelRowProps) {
  const id = useId();
  const [open, close] = opener;
  return (
    <AdminRow
      {...row}
      actions={actions(
        <AdminAction
          label={isOpen ? close : open}
          about={about}
          expanded={isOpen}
          {...(isOpen && { controls: id })}
          disabled={busy}
          onClick={() => onOpen(!isOpen)}
        />,
      )}
    >
      {form}
      {isOpen && (
        <div id={id} className="rounded-card border border-border bg-background p-4">
          {children}
        </div>
      )}
    </AdminRow>
  );
}
