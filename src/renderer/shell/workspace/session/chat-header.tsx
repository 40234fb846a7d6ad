import type { ReactNode } from 'react';
import { TemporaryHeaderMark } from '../../../composer/temporary/temporary-header-mark.tsx';

interface ChatHeaderProps {
  readonly title: string;
  readonly temporary?: boolean;
  /** At the right end. */
  readonly children?: ReactNode;
}

/** It keeps clear of the buttons that float over the window's upper corners. */
export function ChatHeader({ title, temporary = false, children }: ChatHeaderProps) {
  return (
    <header className="flex h-12 shrink-0 items-center gap-2 pr-[calc(0.75rem+var(--header-controls-inset))] pl-[max(1.25rem,calc(0.5rem+var(--sidebar-toggle-inset)))]">
      <h2 title={title} className="min-w-0 truncate font-medium">
        {title}
      </h2>
      {temporary && <TemporaryHeaderMark />}
      <div className="ml-auto shrink-0">{children}</div>
    </header>
  );
}
