/*
 * A copy button with a hint, and the hook behind it, which remembers a success for a moment. Icon,
 * accessible name and hint all follow the one `copied` flag.
 */
import Check from 'lucide-react/icons/check';
import Copy from 'lucide-react/icons/copy';
import { useEffect, useState } from 'react';
import { Button } from './button.tsx';
import { Hint } from './tooltip.tsx';

interface CopyButtonProps {
  readonly label: string;
  readonly disabled?: boolean;
  /** Tells whether it has worked. */
  readonly copy: () => Promise<boolean>;
}

export function CopyButton({ label, disabled = false, copy }: CopyButtonProps) {
  const { copied, press } = useCopied(copy);
  return (
    <Hint text={copied ? 'Скопировано' : 'Копировать'}>
      <Button size="icon" aria-label={copied ? 'Скопировано' : label} disabled={disabled} onClick={press}>
        {copied ? <Check aria-hidden="true" size={16} /> : <Copy aria-hidden="true" size={16} />}
      </Button>
    </Hint>
  );
}

const COPIED_MS = 1500;

/** Copies, and says so for a moment where it has worked. */
export function useCopied(copy: () => Promise<boolean>): { copied: boolean; press: () => Promise<void> } {
  const [copied, setCopied] = useState(false);
  // The timer starts when `copied` turns true and is cleared on unmount. A second success
  // meanwhile changes no state and doesn't prolong it: after presses at 0 and 1000 ms the mark
  // still goes at about 1500.
  useEffect(() => {
    if (!copied) return;
    const timer = setTimeout(() => setCopied(false), COPIED_MS);
    return () => clearTimeout(timer);
  }, [copied]);
  return { copied, press: async () => setCopied(await copy()) };
}
