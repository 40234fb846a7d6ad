import type { ComponentProps, ReactNode } from 'react';
import { CELL_RANGE, type CellLink as Cells } from '../../../shared/local-applications.ts';
import { toast } from '../../kit/toast-store.ts';
import { bridge } from '../../page-bridge.ts';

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

/** A link that leaves the chat: it opens in the system's own programs. */
export function ChatLink({ href, ...attributes }: ComponentProps<'a'> & { readonly href: string }) {
  return (
    <a
      href={href}
      onClick={(click) => {
        click.preventDefault();
        bridge()
          .browser.openLinkOutside(href)
          .catch(() => {});
      }}
      {...attributes}
    />
  );
}

/** Shows cells of an open workbook in Excel. */
function CellLink({ cells, children }: { readonly cells: Cells; readonly children: ReactNode }) {
  async function show() {
    try {
      const shown = await bridge().office.goToCell(cells);
      if (!shown.ok) toast({ title: shown.reason });
    } catch {
      toast({ title: 'Не получилось перейти к ячейке' });
    }
  }
  return (
    // biome-ignore lint/a11y/useValidAnchor: it stands among the links of a text and looks like them
    <a
      href="#"
      title={`Показать в Excel: ${cells.sheet}!${cells.range}`}
      onClick={(click) => {
        click.preventDefault();
        void show();
      }}
      onAuxClick={(click) => click.preventDefault()}
    >
      {children}
    </a>
  );
}

const PREFIX = '#excel-cell/';

/** The cells that a link of an answer shows; null for any other link. */
export function parseCellLink(href: string): Cells | null {
  if (!href.startsWith(PREFIX)) return null;
  try {
    const [book, sheet, range, ...more] = href.slice(PREFIX.length).split('/').map(decodeURIComponent);
    if (!book || !sheet || !range || more.length > 0 || !CELL_RANGE.test(range)) return null;
    return { book, sheet, range };
  } catch {
    return null;
  }
}
