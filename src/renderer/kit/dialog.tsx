/*
 * Builds modal dialogs from Radix primitives, styled by `createPiece`, and settles where the focus
 * goes when one closes. `DialogContent` portals a scrim and an inner box, and the box notes at its
 * first render what had the focus. On closing, that note decides who gets the focus back, unless
 * the caller's handler or something newly focused has settled it.
 */
import X from 'lucide-react/icons/x';
import { Dialog as Primitive } from 'radix-ui';
import { type ComponentProps, useState } from 'react';
import { Button } from './button.tsx';
import { createPiece } from './create-piece.tsx';
import { focusOrigin, focusTaken } from './focus-return.ts';
import { mergeClasses } from './merge-classes.ts';

/**
 * `coverNeed` finds the scrim by this slot name, so a rename must be made there too.
 */
const DialogOverlay = createPiece(
  Primitive.Overlay,
  'dialog-overlay',
  'fixed inset-0 z-50 bg-scrim data-[state=closed]:animate-vanish data-[state=open]:animate-appear',
);
const Box = createPiece(
  Primitive.Content,
  'dialog-content',
  'fixed inset-4 z-50 m-auto flex h-fit max-h-[calc(100%-2rem)] max-w-120 flex-col gap-4 overflow-y-auto rounded-box border border-border bg-card p-5 text-foreground shadow-floating outline-none data-[state=closed]:animate-shrink data-[state=open]:animate-grow',
);

export const Dialog = Primitive.Root;
export const DialogHeader = createPiece('div', 'dialog-header', 'flex flex-col gap-1.5');
export const DialogFooter = createPiece('div', 'dialog-footer', 'flex flex-wrap justify-end gap-3');
/**
 * `OpenDialog` selects this slot name to pad the title.
 */
export const DialogTitle = createPiece(Primitive.Title, 'dialog-title', 'text-base font-semibold text-foreground');
export const DialogDescription = createPiece(
  Primitive.Description,
  'dialog-description',
  'text-small text-muted-foreground',
);

type DialogContentProps = ComponentProps<typeof Primitive.Content> & { showCloseButton?: boolean };

export function DialogContent(props: DialogContentProps) {
  return (
    <Primitive.Portal>
      {/* A press beside it may end in a question, after which whoever was writing goes on there. */}
      <DialogOverlay onMouseDown={(event) => event.preventDefault()} />
      <OpenDialog {...props} />
    </Primitive.Portal>
  );
}

/** Marks a field for as long as Escape ends something in it: what lies around it stays open then. */
export const OWN_ESCAPE = { 'data-own-escape': '' };

/** In the page only while the dialog is open. */
function OpenDialog({
  showCloseButton = true,
  onCloseAutoFocus,
  onEscapeKeyDown,
  className,
  children,
  ...props
}: DialogContentProps) {
  // `focusOrigin` is passed, not called, so it runs once, at the first render, before Radix moves
  // the focus inside.
  const [origin] = useState(focusOrigin);
  const returnFocus = (event: Event) => {
    // Whoever was writing goes on there.
    const wasWriting = origin?.isConnected && origin.matches('input:enabled, textarea:enabled');
    // The caller's handler is skipped for a writer; elsewhere it can prevent the event and place
    // the focus itself.
    if (!wasWriting) onCloseAutoFocus?.(event);
    if (event.defaultPrevented) return;
    event.preventDefault();
    if (!focusTaken()) origin?.focus();
  };
  // Radix hears Escape before the field does, so the field can't stop it and has to carry the mark
  // instead.
  const closeOnEscape = (event: KeyboardEvent) => {
    if (event.target instanceof Element && event.target.closest('[data-own-escape]')) event.preventDefault();
    else onEscapeKeyDown?.(event);
  };
  // A title leaves room for the button beside it.
  const classes = mergeClasses(showCloseButton && '**:data-[slot=dialog-title]:pr-8', className);
  // Both handlers and the class were taken out of `props`, so the spread can't undo them.
  return (
    <Box onCloseAutoFocus={returnFocus} onEscapeKeyDown={closeOnEscape} className={classes} {...props}>
      {children}
      {showCloseButton && (
        <Primitive.Close asChild>
          <Button
            data-slot="dialog-close"
            aria-label="Закрыть"
            title="Закрыть"
            size="icon"
            className="absolute top-3.5 right-3.5 text-muted-foreground hover:text-foreground"
          >
            <X size={16} />
          </Button>
        </Primitive.Close>
      )}
    </Box>
  );
}
