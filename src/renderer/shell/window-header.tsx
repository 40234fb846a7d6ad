import type { ReactNode } from 'react';
import { AppMenuButton } from './shortcuts/app-menu-button.tsx';

/** The strip along the top of every screen. */
export function WindowHeader({ children }: { children?: ReactNode }) {
  return (
    <header className="flex h-12 shrink-0 items-center px-2">
      <AppMenuButton />
      {children}
    </header>
  );
}
