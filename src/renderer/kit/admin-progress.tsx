/*
 * Shows a line with a spinner while there is a message, and brings it into view when it appears.
 */
import LoaderCircle from 'lucide-react/icons/loader-circle';
import { useEffect, useRef } from 'react';

/** Says what is going on, or nothing at all. */
export function AdminProgress({ message }: { message: string | null }) {
  return message === null ? null : <ProgressLine message={message} />;
}

function ProgressLine({ message }: { message: string }) {
  const line = useRef<HTMLParagraphElement>(null);
  // Runs once per mount: a changed message doesn't scroll again, but one that follows null does,
  // as the line is then mounted anew.
  useEffect(() => {
    line.current?.scrollIntoView({ block: 'nearest' });
  }, []);
  return (
    <p ref={line} role="status" className="flex items-center gap-2 text-small text-muted-foreground">
      <LoaderCircle aria-hidden="true" size={16} className="shrink-0 animate-spin" />
      {message}
    </p>
  );
}
