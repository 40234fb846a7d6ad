/*
 * An icon button with a tooltip that runs the given copy action and, where it succeeds, shows a
 * check mark and changed words for a moment.
 */
import Check from 'lucide-react/icons/check';
import Copy from 'lucide-react/icons/copy';
import { Button } from '../button.tsx';
import { Tooltip, TooltipContent, TooltipTrigger } from '../tooltip.tsx';
import { useCopied } from './use-copied.ts';

interface CopyButtonProps {
  readonly label: string;
  readonly disabled?: boolean;
  /** Tells whether it has worked. */
  readonly copy: () => Promise<boolean>;
}

export function CopyButton({ label, disabled = false, copy }: CopyButtonProps) {
  // `copied` turns true only when `copy` resolves to true, and falls back after 1.5 seconds; a
  // failure leaves the button as it was.
  const { copied, press } = useCopied(copy);
  return (
    <Tooltip>
      <TooltipTrigger asChild>
        <Button size="icon" aria-label={copied ? 'Скопировано' : label} disabled={disabled} onClick={press}>
          {copied ? <Check aria-hidden="true" size={16} /> : <Copy aria-hidden="true" size={16} />}
        </Button>
      </TooltipTrigger>
      <TooltipContent>{copied ? 'Скопировано' : 'Копировать'}</TooltipContent>
    </Tooltip>
  );
}
