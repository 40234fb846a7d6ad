/*
 * Draws the records of the toast store as cards in one fixed region, newest first, and lets each
 * card run its own countdown. A card ends in two steps: dismissing marks its record closed, which
 * starts the closing animation, and the end of that animation removes the record. The region also
 * looks after the focus, which F8 brings to the toasts and which Escape or a closing card gives
 * back to where it was before.
 */
import X from 'lucide-react/icons/x';
import { DismissableLayer } from 'radix-ui/internal';
import { type FocusEvent, type KeyboardEvent, useEffect, useRef } from 'react';
import { Button } from './button.tsx';
import { mergeClasses } from './merge-classes.ts';
import { dismissToast, removeToast, staysForEver, type ToastRecord, useToastFloor, useToasts } from './toast-store.ts';
import { useKeyPress } from './use-key-press.ts';

const HOTKEY = 'F8';

/** Draws the toasts beside the side panel and above the composer, over everything else. */
export function Toaster() {
  const toasts = useToasts();
  const floor = useToastFloor();
  const region = useRef<HTMLDivElement>(null);
  const focusedBefore = useRef<HTMLElement>(null);

  useKeyPress(({ key }) => {
    // The first button in the document's order belongs to the newest toast that has one, and its
    // action comes before its closing button. Without any button the key does nothing.
    if (key === HOTKEY) region.current?.querySelector('button')?.focus();
  });

  const rememberFocus = ({ currentTarget, relatedTarget }: FocusEvent<HTMLElement>) => {
    // Moves from one toast's button to another's are left out: they would replace the place
    // outside with a button that may soon be gone.
    if (relatedTarget instanceof HTMLElement && !currentTarget.contains(relatedTarget)) {
      focusedBefore.current = relatedTarget;
    }
  };
  const returnFocus = () => {
    // When the focus is elsewhere it stays there, so a toast that closes doesn't pull anybody away
    // from their work.
    if (region.current?.contains(document.activeElement)) focusedBefore.current?.focus();
  };

  const leaveOnEscape = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') return;
    // Escape only leaves the region; the toasts stay.
    event.preventDefault();
    returnFocus();
  };

  return (
    // A press on a branch doesn't count as one outside of an open dialog.
    <DismissableLayer.Branch
      ref={region}
      role="region"
      aria-label={`Уведомления (${HOTKEY})`}
      aria-live="polite"
      onFocus={rememberFocus}
      onKeyDown={leaveOnEscape}
      style={{ bottom: `min(${floor}px, 100vh - 7rem)` }}
      className="pointer-events-none fixed right-(--side-panel-width,0px) z-60 flex w-full flex-col gap-2 p-4 sm:max-w-96"
    >
      {toasts.map((record) => (
        <Toast key={record.id} record={record} onLeave={returnFocus} />
      ))}
    </DismissableLayer.Branch>
  );
}

const DURATION_MS = 6000;
const IN_USE_CHECK_MS = 1000;

const toastVariants = {
  default: 'border-border bg-card text-foreground',
  destructive: 'border-destructive/40 bg-destructive-surface text-destructive',
};

interface ToastProps {
  readonly record: ToastRecord;
  /** The person closes it, and with it goes what may have the focus. */
  readonly onLeave: () => void;
}

// Of our own: the toast of radix-ui takes Escape away from a dialog that was open before it.
function Toast({ record, onLeave }: ToastProps) {
  const { id, open, title, description, variant = 'default', action, isOld } = record;
  const card = useRef<HTMLDivElement>(null);
  const stays = staysForEver(record);

  useEffect(() => {
    // The default stands in for a missing duration only: undefined gives 6000 ms, while null
    // passes through and starts no timer.
    const { duration = DURATION_MS } = record;
    if (!record.open || duration === null) return;
    let timer = setTimeout(function expire() {
      // Nobody loses a message while reading it or reaching for its button.
      if (card.current?.matches(':hover, :focus-within')) timer = setTimeout(expire, IN_USE_CHECK_MS);
      else dismissToast(record.id);
    }, duration);
    // The effect hangs on the record's identity. A changed toast is a new object and starts its
    // time anew, while the arrival of another toast leaves this record, and its countdown, as they
    // were. As expire sets the timer again, this clears the latest one.
    return () => clearTimeout(timer);
  }, [record]);

  const close = () => {
    // Goes first, while the button still has the focus; once the card is gone there would be
    // nothing to return it from.
    onLeave();
    dismissToast(id);
  };

  return (
    <div
      ref={card}
      role={variant === 'destructive' ? 'alert' : 'status'}
      data-slot="toast"
      data-state={open ? 'open' : 'closed'}
      onAnimationEnd={() => !open && removeToast(id)}
      className={mergeClasses(
        'relative flex items-center gap-3 rounded-card border py-3 pl-4 text-small shadow-floating',
        stays ? 'pr-3' : 'pr-10',
        'data-[state=open]:pointer-events-auto data-[state=closed]:animate-vanish motion-reduce:data-[state=closed]:hidden',
        !isOld && 'data-[state=open]:animate-rise',
        toastVariants[variant],
      )}
    >
      <div className="min-w-0 flex-1 wrap-anywhere">
        {title !== undefined && <p className="font-semibold">{title}</p>}
        {description !== undefined && <p className="opacity-90">{description}</p>}
      </div>
      {action && (
        <Button
          size="small"
          look="outline"
          onClick={() => {
            // Closing before acting gives the focus back first, so an action that moves the focus
            // itself has the last word.
            close();
            action.onClick();
          }}
        >
          {action.label}
        </Button>
      )}
      {!stays && (
        <Button
          size="icon"
          aria-label="Закрыть"
          onClick={close}
          className="absolute top-2 right-2 size-7 opacity-60 hover:opacity-100 focus-visible:opacity-100"
        >
          <X size={14} />
        </Button>
      )}
    </div>
  );
}
