import type { LucideIcon } from 'lucide-react';
import { type ReactNode, useId } from 'react';
import { Button } from '../../kit/button.tsx';
import { focusComposer } from '../../kit/focus-composer.ts';
import { PaneDialog } from '../../kit/pane-dialog.tsx';
import type { PermissionRequest } from '../permission-request.ts';

export interface RequestDialogProps {
  readonly request: PermissionRequest;
  /** An answer is on its way. */
  readonly busy: boolean;
  /** `refusal` tells the model why. */
  readonly onReply: (response: 'once' | 'reject', approvedScript?: string, refusal?: string) => void;
  /** Stops the turn that asks. */
  readonly onStop: () => void;
}

interface FrameProps extends Pick<RequestDialogProps, 'busy'>, Partial<Pick<RequestDialogProps, 'onStop'>> {
  readonly icon: LucideIcon;
  readonly title: string;
  /** What a screen reader calls the dialog; unless given, by its title. */
  readonly label?: string;
  /** It has a longer text to read. */
  readonly wide?: boolean;
  readonly refuseLabel?: string;
  readonly onRefuse: () => void;
  readonly children: ReactNode;
  /** The buttons that allow it. */
  readonly allow: ReactNode;
}

/** Of a text that the person reads here: it leaves the dialog's other parts in view. */
export const READING_HEIGHT = 'max-h-[clamp(8rem,100cqh-24rem,36rem)]';

/** The frame of every dialog in which the person decides what the agent may do. */
export function RequestDialog({
  icon: Icon,
  title,
  label,
  wide = false,
  busy,
  refuseLabel = 'Отклонить',
  onRefuse,
  onStop,
  children,
  allow,
}: FrameProps) {
  const titleId = useId();
  const textId = useId();
  return (
    <PaneDialog
      {...(label === undefined ? { 'aria-labelledby': titleId } : { 'aria-label': label })}
      // A longer text isn't read out unasked.
      aria-describedby={wide ? undefined : textId}
      aria-busy={busy}
      returnFocus={focusComposer}
      className={wide ? 'max-w-column' : ''}
    >
      <h1 id={titleId} className="flex gap-2.5 px-5 pt-5 font-semibold">
        <Icon aria-hidden="true" size={20} className="mt-0.5 shrink-0 text-muted-foreground" />
        <span className="min-w-0 wrap-anywhere">{title}</span>
      </h1>
      <div id={textId} className="flex min-h-0 flex-col gap-3 overflow-y-auto px-5 pt-3 pb-1 text-small">
        {children}
      </div>
      <div className="flex shrink-0 animate-settle flex-wrap justify-end gap-2 px-5 pt-3 pb-5">
        {onStop && (
          <Button off={busy} onClick={onStop} className="mr-auto -ml-2 px-2 text-muted-foreground">
            Остановить ход
          </Button>
        )}
        <Button look="outline" off={busy} onClick={onRefuse}>
          {refuseLabel}
        </Button>
        {allow}
      </div>
    </PaneDialog>
  );
}
