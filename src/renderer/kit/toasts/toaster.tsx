/*
 * Lays out the current toasts in a fixed region whose lower edge is raised by the measured floor
 * height, so a floor of 80 puts it 80 px above the window's end. It also keeps the way back for
 * the focus: entering the region notes the element left behind, and Escape, or a toast through
 * onLeave, returns there.
 */
import { DismissableLayer } from 'radix-ui/internal';
import { type FocusEvent, type KeyboardEvent, useRef } from 'react';
import { useKeyPress } from '../use-key-press.ts';
import { Toast } from './toast.tsx';
import { useToastFloor } from './toast-floor.ts';
import { useToasts } from './toast-store.ts';

const HOTKEY = 'F8';

/** Draws the toasts beside the side panel and above the composer, over everything else. */
export function Toaster() {
  const toasts = useToasts();
  const floor = useToastFloor();
  const region = useRef<HTMLDivElement>(null);
  const focusedBefore = useRef<HTMLElement>(null);

  useKeyPress(({ key }) => {
    if (key === HOTKEY) region.current?.querySelector('button')?.focus();
  });

  const rememberFocus = ({ currentTarget, relatedTarget }: FocusEvent<HTMLElement>) => {
    // A null relatedTarget, or one within the region, leaves the remembered place as it was.
    if (relatedTarget instanceof HTMLElement && !currentTarget.contains(relatedTarget)) {
      focusedBefore.current = relatedTarget;
    }
  };
  const returnFocus = () => {
    // Acts only while the focus is inside the region, so it is harmless to call at other times.
    if (region.current?.contains(document.activeElement)) focusedBefore.current?.focus();
  };

  const leaveOnEscape = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') return;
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
      style={{ bottom: floor }}
      className="pointer-events-none fixed right-(--side-panel-width,0px) z-60 flex w-full flex-col gap-2 p-4 sm:max-w-96"
    >
      {toasts.map((record) => (
        <Toast key={record.id} record={record} onLeave={returnFocus} />
      ))}
    </DismissableLayer.Branch>
  );
}
