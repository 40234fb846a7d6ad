import TriangleAlert from 'lucide-react/icons/triangle-alert';
import { useEffect, useRef } from 'react';
import { Button } from './button.tsx';
import { Dialog, DialogContent, DialogDescription, DialogFooter, DialogHeader, DialogTitle } from './dialog.tsx';
import { AdminProgress } from './progress-line.tsx';

interface ConfirmDialogProps {
  readonly title: string;
  /** The name of what the question is about, where the title doesn't tell it. */
  readonly subject?: string;
  readonly body: string;
  readonly confirmLabel: string;
  readonly cancelLabel: string;
  /** Work is under way: there is nothing to press, and the dialog stays. */
  readonly busy: boolean;
  readonly progress?: string | null;
  readonly destructive?: boolean;
  readonly onConfirm: () => void;
  readonly onCancel: () => void;
  /** In place of giving the focus back to what had it. */
  readonly returnFocus?: () => void;
}

/** Open for as long as it is drawn: whoever draws it closes it, after either answer. */
export function ConfirmDialog({
  title,
  subject,
  body,
  confirmLabel,
  cancelLabel,
  busy,
  progress = null,
  destructive = false,
  onConfirm,
  onCancel,
  returnFocus,
}: ConfirmDialogProps) {
  const box = useRef<HTMLDivElement>(null);
  const cancel = useRef<HTMLButtonElement>(null);

  const opened = useRef(false);

  // A button that is switched off loses the focus, and the keyboard its place in the dialog.
  useEffect(() => {
    if (opened.current) (busy ? box : cancel).current?.focus();
  }, [busy]);

  return (
    <Dialog open onOpenChange={() => !busy && onCancel()}>
      <DialogContent
        ref={box}
        showCloseButton={false}
        onOpenAutoFocus={(event) => {
          event.preventDefault();
          opened.current = true;
          (busy ? box : cancel).current?.focus();
        }}
        onCloseAutoFocus={(event) => {
          if (!returnFocus) return;
          event.preventDefault();
          returnFocus();
        }}
      >
        <div className="flex gap-3">
          <TriangleAlert aria-hidden="true" size={20} className="mt-0.5 shrink-0 text-destructive" />
          <DialogHeader className="min-w-0">
            <DialogTitle>{title}</DialogTitle>
            <DialogDescription>
              {subject && <span className="mb-1 line-clamp-3 text-foreground wrap-anywhere">{subject}</span>}
              <span className="block">{body}</span>
            </DialogDescription>
          </DialogHeader>
        </div>
        <AdminProgress message={progress} />
        <DialogFooter>
          <Button ref={cancel} disabled={busy} onClick={onCancel}>
            {cancelLabel}
          </Button>
          <Button look={destructive ? 'destructive' : 'primary'} disabled={busy} onClick={onConfirm}>
            {confirmLabel}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}
