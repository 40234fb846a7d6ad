/*
 * Dresses Radix's popover in the app's look and draws its content in a portal, so that no
 * scrolling parent cuts it. The caller's props are spread last and replace the defaults:
 * OptionPicker's `sideOffset` of 8 wins over the 4 here.
 */
import { Popover as Primitive } from 'radix-ui';
import type { ComponentProps } from 'react';
import { createPiece } from './create-piece.tsx';
import { focusTaken } from './focus-return.ts';

const GAP_PX = 4;
const WINDOW_MARGIN_PX = 8;

const Content = createPiece(
  Primitive.Content,
  'popover-content',
  'z-50 max-h-(--radix-popover-content-available-height) w-72 max-w-(--radix-popover-content-available-width) origin-(--radix-popover-content-transform-origin) overflow-y-auto rounded-card border border-border bg-card p-3 text-small text-foreground shadow-floating outline-none data-[state=closed]:animate-shrink data-[state=open]:animate-grow',
);

export const Popover = Primitive.Root;
export const PopoverAnchor = Primitive.Anchor;
export const PopoverTrigger = createPiece(Primitive.Trigger, 'popover-trigger');

/** Named by `aria-label`; takes the focus, and gives it back to the button that opened it. */
export function PopoverContent({ onCloseAutoFocus, ...props }: ComponentProps<typeof Primitive.Content>) {
  // Taken out of the props so that the spread can't replace it. The caller's handler runs first,
  // as it may move the focus itself; preventing the event then keeps Radix from pulling it to the
  // trigger.
  const returnFocus = (event: Event) => {
    onCloseAutoFocus?.(event);
    if (focusTaken()) event.preventDefault();
  };
  return (
    <Primitive.Portal>
      <Content sideOffset={GAP_PX} collisionPadding={WINDOW_MARGIN_PX} onCloseAutoFocus={returnFocus} {...props} />
    </Primitive.Portal>
  );
}
