import {
  type ComponentProps,
  createContext,
  type MouseEvent,
  type ReactNode,
  useContext,
  useRef,
  useState,
} from 'react';
import { CELL_RANGE, type CellLink as Cells } from '../../../shared/local-applications.ts';
import { toast } from '../../kit/toast-store.ts';
import { bridge } from '../../page-bridge.ts';
import { type LinkOpening, linkDestination, readLinkOpening } from './link-opening.ts';
import { LinkQuestion } from './link-question.tsx';

const ADDRESS_SHOWN = /^(?:https?|mailto):/i;

interface AnswerLinkProps {
  readonly href: string;
  readonly children: ReactNode;
}

/** Whether a link stands around, which is the one to follow: a badge is a picture's address in a link. */
const WithinLink = createContext(false);

/** Leads to the web, to cells of an open workbook or within the answer; any other link is its text alone. */
export function AnswerLink({ href, children }: AnswerLinkProps) {
  const isWithinLink = useContext(WithinLink);
  if (isWithinLink) return children;
  const cells = parseCellLink(href);
  if (cells) return <CellLink cells={cells}>{children}</CellLink>;
  if (ADDRESS_SHOWN.test(href)) {
    return (
      <ChatLink href={href} title={href}>
        <WithinLink value={true}>{children}</WithinLink>
      </ChatLink>
    );
  }
  return href.startsWith('#') ? <a href={href}>{children}</a> : children;
}

/** Opens an address in the chat's own browser; false when that didn't work. */
export type OpenLink = (address: string) => Promise<boolean>;

/** Null where the chat has no browser. */
export const LinkOpenerContext = createContext<OpenLink | null>(null);

/** A link that leaves the chat. It opens where the person wants such links to open. */
export function ChatLink({ href, ...attributes }: ComponentProps<'a'> & { readonly href: string }) {
  const openInOrvanta = useContext(LinkOpenerContext);
  const link = useRef<HTMLAnchorElement>(null);
  /** Null until it asks for the first time: a chat has many links. */
  const [asking, setAsking] = useState<boolean | null>(null);

  const open = async (choice: LinkOpening) => {
    setAsking(asking && false);
    if (choice === 'orvanta' && (await openInOrvanta?.(href).catch(() => false))) return;
    bridge()
      .browser.openLinkOutside(href)
      .catch(() => {});
  };
  const onClick = (click: MouseEvent<HTMLAnchorElement>) => {
    click.preventDefault();
    const { ctrlKey, metaKey, shiftKey } = click;
    const choice = linkDestination({ href, ctrlKey, metaKey, shiftKey }, readLinkOpening(), openInOrvanta !== null);
    if (choice === 'ask') setAsking(true);
    // A double click opens it once.
    else if (click.detail < 2) void open(choice);
  };
  return (
    <>
      <a {...attributes} ref={link} href={href} onClick={onClick} />
      {asking !== null && (
        <LinkQuestion
          link={link}
          open={asking}
          onClose={() => setAsking(false)}
          onChoose={(choice) => void open(choice)}
        />
      )}
    </>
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
