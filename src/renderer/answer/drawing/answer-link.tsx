import type { ReactNode } from 'react';
import { CellLink } from './cell-link.tsx';
import { ChatLink } from './chat-link.tsx';
import { parseCellLink } from './parse-cell-link.ts';

const ADDRESS_SHOWN = /^(?:https?|mailto):/i;

interface AnswerLinkProps {
  readonly href: string;
  readonly children: ReactNode;
}

/** Leads to the web, to cells of an open workbook or within the answer; any other link is its text alone. */
export function AnswerLink({ href, children }: AnswerLinkProps) {
  const cells = parseCellLink(href);
  if (cells) return <CellLink cells={cells}>{children}</CellLink>;
  if (ADDRESS_SHOWN.test(href)) {
    return (
      <ChatLink href={href} title={href}>
        {children}
      </ChatLink>
    );
  }
  return href.startsWith('#') ? <a href={href}>{children}</a> : children;
}
