/*
 * Runs the copying function that the parent hands over and shows for a moment that it has worked.
 * Success swaps the icon and both labels; a result of false leaves them as they are.
 */
import { CheckIcon, CopyIcon } from 'lucide-react';
import { useEffect, useState } from 'react';
import { Button } from '../../kit/button.tsx';
import { Tooltip, TooltipContent, TooltipTrigger } from '../../kit/tooltip.tsx';

const COPIED_MS = 1500;

interface CopyButtonProps {
  readonly label: string;
  readonly disabled: boolean;
  /** Tells whether it has worked. */
  readonly copy: () => Promise<boolean>;
}

export function CopyButton({ label, disabled, copy }: CopyButtonProps) {
  const [copied, setCopied] = useState(false);
  // The timer starts when copied turns true. Another successful press meanwhile changes no state,
  // so the first timer runs on and isn't prolonged; unmounting clears it.
  useEffect(() => {
    if (!copied) return;
    const timer = setTimeout(() => setCopied(false), COPIED_MS);
    return () => clearTimeout(timer);
  }, [copied]);
  return (
    <Tooltip>
      <TooltipTrigger asChild>
        <Button
          size="icon"
          aria-label={copied ? 'Скопировано' : label}
          disabled={disabled}
          onClick={async () => setCopied(await copy())}
        >
          {copied ? <CheckIcon aria-hidden size={16} /> : <CopyIcon aria-hidden size={16} />}
        </Button>
      </TooltipTrigger>
      <TooltipContent>{copied ? 'Скопировано' : 'Копировать'}</TooltipContent>
    </Tooltip>
  );
}
