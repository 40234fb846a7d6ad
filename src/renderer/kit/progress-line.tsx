import LoaderCircle from 'lucide-react/icons/loader-circle';
import { useEffect, useRef } from 'react';

/** Says what is going on, where the person sees it. */
function ProgressLine({ message }: { readonly message: string }) {
  const line = useRef<HTMLParagraphElement>(null);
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

/** Null while nothing is going on. */
export function AdminProgress({ message }: { readonly message: string | null }) {
  return message !== null && <ProgressLine message={message} />;
}
