/*
 * Draws an icon button whose one label is both its accessible name and the text of its tooltip.
 */
import type { ReactNode } from 'react';
import { Button } from '../../kit/button.tsx';
import { Tooltip, TooltipContent, TooltipTrigger } from '../../kit/tooltip.tsx';

interface ActionButtonProps {
  /**
   * Required, since an icon alone gives a screen reader nothing to read out.
   */
  readonly label: string;
  readonly onClick: () => void;
  /** Its icon. */
  readonly children: ReactNode;
}

export function ActionButton({ label, onClick, children }: ActionButtonProps) {
  return (
    <Tooltip>
      <TooltipTrigger asChild>
        <Button size="icon" aria-label={label} onClick={onClick}>
          {children}
        </Button>
      </TooltipTrigger>
      <TooltipContent>{label}</TooltipContent>
    </Tooltip>
  );
}
