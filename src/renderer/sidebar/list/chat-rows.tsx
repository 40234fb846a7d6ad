import { createContext, type ReactNode } from 'react';
import type { OpenTarget } from '../rows/sidebar-row.ts';
import type { VisibleOrder } from './visible-order.ts';

interface ChatRowsScopeProps {
  readonly activeId: string | null;
  readonly order: VisibleOrder;
  readonly onOpen: (target: OpenTarget) => void;
  readonly onNewChat: () => void;
  readonly children: ReactNode;
}

export const OpenRowContext = createContext<(target: OpenTarget) => void>(() => {});

export function ChatRowsScope({ onOpen, children }: ChatRowsScopeProps) {
  return <OpenRowContext value={onOpen}>{children}</OpenRowContext>;
}
