import { Tooltip as Primitive } from 'radix-ui';
import type { ComponentProps, ReactNode } from 'react';
import { createPiece } from './create-piece.tsx';
import { layerPlace } from './layer-place.ts';

const DELAY_MS = 300;
/** Clear of the ring around what has the focus. */
const GAP_PX = 6;

const Content = createPiece(
  Primitive.Content,
  'tooltip-content',
  'z-60 max-w-form rounded-control bg-foreground px-2 py-1 text-caption text-balance text-background data-[state=closed]:animate-vanish data-[state=delayed-open]:animate-appear',
);

export const TooltipTrigger = createPiece(Primitive.Trigger, 'tooltip-trigger');

export function Tooltip(props: ComponentProps<typeof Primitive.Root>) {
  return (
    // One that stayed under the pointer would keep it from what lies below.
    <Primitive.Provider delayDuration={DELAY_MS} disableHoverableContent>
      <Primitive.Root {...props} />
    </Primitive.Provider>
  );
}

export function TooltipContent(props: ComponentProps<typeof Primitive.Content>) {
  return (
    <Primitive.Portal container={layerPlace()}>
      <Content sideOffset={GAP_PX} collisionPadding={GAP_PX} {...props} />
    </Primitive.Portal>
  );
}

interface HintProps extends Pick<ComponentProps<typeof Primitive.Content>, 'side'> {
  readonly text: string;
  readonly children: ReactNode;
}

/** Explains what it is around to whoever rests the pointer there. */
export function Hint({ text, children, side = 'top' }: HintProps) {
  return (
    <Tooltip>
      <TooltipTrigger asChild>{children}</TooltipTrigger>
      <TooltipContent side={side}>{text}</TooltipContent>
    </Tooltip>
  );
}
