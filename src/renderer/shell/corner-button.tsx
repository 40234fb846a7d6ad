/*
 * Renders an icon button whose label serves both as its accessible name and as its tooltip.
 */
import type { ComponentProps } from 'react';
import { Button } from '../kit/button.tsx';
import { Tooltip, TooltipContent, TooltipTrigger } from '../kit/tooltip.tsx';

/** Stands at the window's top left; `keys` are shown beside its name. */
export function CornerButton({ label, keys, ...props }: ComponentProps<'button'> & { label: string; keys: string }) {
  // `props` is spread last and carries the icon as children; a `className` in it replaces the one
  // set here.
  return (
    <Tooltip>
      <TooltipTrigger asChild>
        <Button
          size="icon"
          aria-label={label}
          className="text-muted-foreground hover:bg-border/50 hover:text-foreground"
          {...props}
        />
      </TooltipTrigger>
      <TooltipContent>
        {label} ({keys})
      </TooltipContent>
    </Tooltip>
  );
}
