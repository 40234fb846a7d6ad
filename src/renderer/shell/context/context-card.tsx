/*
 * Shows how a model's context window is divided and lets the user have the conversation summed up.
 * The figures come ready from useContextView; the card lays them out as a bar and as rows, and a
 * row with parts unfolds into a list. The compaction button keeps little state of its own: it
 * sends a request, then follows the compaction state that is reported for the thread. Only an
 * intended stop is remembered locally, since it is reported like a failure.
 */
import FoldVertical from 'lucide-react/icons/fold-vertical';
import LoaderCircle from 'lucide-react/icons/loader-circle';
import X from 'lucide-react/icons/x';
import { type ReactNode, useRef, useState } from 'react';
import type { CatalogModel } from '../../../shared/catalog-model.ts';
import type { NamedTokens } from '../../../shared/context-breakdown.ts';
import type { Searchable } from '../../connectors/connector-list.ts';
import { Button } from '../../kit/button.tsx';
import { Chevron } from '../../kit/chevron.tsx';
import { FoldingCard } from '../../kit/folding-card.tsx';
import { bridge } from '../../page-bridge.ts';
import { useThread } from '../../thread-runtime/use-thread.ts';
import { stopEngine } from '../../turn/following/turn-stop.ts';
import { tokensLabel } from '../../turn/messages/context-fill.ts';
import { useCompaction } from '../workspace/session/catching-up/use-compaction.ts';
import {
  type BreakdownRow,
  type ContextView,
  percentLabel,
  SEARCH_PART,
  searchableNote,
  shareLabel,
  summaryLabel,
} from './context-view.ts';
import { useContextView } from './use-context-view.ts';
import { HATCHED, LEVEL_COLOR, ROW_COLOR, WindowBar } from './window-bar.tsx';

export interface ContextCardProps {
  readonly model: CatalogModel | null;
  /**
   * Null leaves the figures in place but takes away the compaction button, which needs a thread to
   * act on.
   */
  readonly threadId: string | null;
  /** Where the engine keeps the chat; null when the conversation can't be summed up here. */
  readonly directory: string | null;
  readonly open: boolean;
  readonly onOpenChange: (open: boolean) => void;
  /**
   * Turns a connector's slug into the name shown for its tools in the unfolded row.
   */
  readonly connectorName: (slug: string) => string;
  readonly searchable: Searchable;
}

/** How full the model's window is, what fills it, and a way to make room. */
export function ContextCard({
  model,
  threadId,
  directory,
  open,
  onOpenChange,
  connectorName,
  searchable,
}: ContextCardProps) {
  const view = useContextView(model, threadId);
  // There is no view when the model's window is unknown, and the card then disappears as a whole.
  // The check of the model also lets its id be used further down.
  if (!view || !model) return null;
  // The rows are null as long as there is no estimate. The list then has only the reserve and the
  // free space, while the total and the bar are still drawn.
  const { fill, rows, reserve, free, sizeUnknown } = view;
  // These stand in the card's head, with a smaller copy of the bar that the body shows.
  const facts = (
    <>
      <span className={`ml-auto font-normal tabular-nums ${LEVEL_COLOR[fill.level]}`}>
        {percentLabel(fill.percent)}
      </span>
      <WindowBar view={view} className="h-1.5 w-14" />
    </>
  );
  return (
    <FoldingCard
      label="Контекст разговора"
      headLabel="«Контекст» разговора"
      title="Контекст"
      {...{ facts, open, onOpenChange }}
    >
      <p className="flex justify-between gap-2 text-muted-foreground">
        <span>{summaryLabel(view)}</span>
        <span className="tabular-nums">
          {tokensLabel(fill.used)} / {tokensLabel(fill.window)}
        </span>
      </p>
      <WindowBar view={view} className="my-2 h-2.5" />
      {sizeUnknown && <p className="mb-2 text-muted-foreground">Контекст сжат</p>}
      <ul aria-label="Что занимает контекст">
        {rows?.map((row) => (
          <FilledRow
            key={row.key}
            row={row}
            window={fill.window}
            note={searchableNote(row, rows, searchable)}
            partName={row.key === 'connectorTools' ? (name) => toolsName(name, connectorName) : undefined}
          />
        ))}
        <li>
          <RowLine color={HATCHED} name="Резерв на сжатие" tokens={reserve} window={fill.window} />
        </li>
        <li>
          <RowLine color="border border-field-border" name="Свободно" tokens={free} window={fill.window} />
        </li>
      </ul>
      {threadId !== null && directory !== null && (
        <CompactAction view={view} threadId={threadId} directory={directory} modelID={model.id} />
      )}
    </FoldingCard>
  );
}

/**
 * The search tools are listed among the connectors' parts under a reserved name that is no slug,
 * so it is caught before the lookup. With 'jira' the lookup gives the connector's name, or 'jira'
 * again when none is known.
 */
const toolsName = (part: string, connectorName: ContextCardProps['connectorName']) =>
  part === SEARCH_PART ? 'Поиск инструментов' : connectorName(part);

interface FilledRowProps {
  readonly row: BreakdownRow;
  readonly window: number;
  readonly note: string | null;
  /** Their own names, unless told otherwise. */
  readonly partName?: ((name: string) => string) | undefined;
}

function FilledRow({ row, window, note, partName = (name) => name }: FilledRowProps) {
  // Each row keeps its own state under a stable key, so it stays unfolded while the figures
  // change.
  const [open, setOpen] = useState(false);
  // The short name fits the line and the full one goes into the title. Rows without a full name
  // repeat the short one there.
  const { key, name, fullName = name, tokens, parts } = row;
  const line = { color: ROW_COLOR[key], name, tokens, window };
  // Only a row with parts becomes a button. After a compaction the files lose their parts, so an
  // unfolded row turns back into a plain line and its list goes, even though open is still true.
  return (
    <li title={fullName}>
      {parts.length === 0 ? (
        <RowLine {...line} />
      ) : (
        <button
          type="button"
          aria-expanded={open}
          onClick={() => setOpen(!open)}
          className="-mx-1.5 block w-[calc(100%+0.75rem)] rounded-control px-1.5 text-left -outline-offset-2 transition-colors hover:bg-muted/60"
        >
          <RowLine {...line}>
            <Chevron open={open} />
          </RowLine>
        </button>
      )}
      {open && parts.length > 0 && <PartList parts={parts} partName={partName} />}
      {note && <p className="pb-0.5 pl-4.5 text-caption text-muted-foreground">{note}</p>}
    </li>
  );
}

interface RowLineProps {
  readonly color: string;
  readonly name: string;
  readonly tokens: number;
  /**
   * The whole window in tokens, not what is used: 300 tokens in a window of 1000 read as 30 %,
   * even if they are most of what fills it.
   */
  readonly window: number;
  readonly children?: ReactNode;
}

/**
 * Built of spans alone because it also stands inside a button, where block elements such as div or
 * p aren't allowed.
 */
function RowLine({ color, name, tokens, window, children }: RowLineProps) {
  return (
    <span className="flex items-center gap-2 py-0.5 tabular-nums">
      <span aria-hidden="true" className={`size-2.5 shrink-0 rounded-[3px] ${color}`} />
      <span className="truncate">{name}</span>
      {children}
      <span className="ml-auto shrink-0 text-muted-foreground">{tokensLabel(tokens)}</span>
      <span className="w-11 shrink-0 text-right">{shareLabel(tokens, window)}</span>
    </span>
  );
}

function PartList({ parts, partName }: { parts: readonly NamedTokens[]; partName: (name: string) => string }) {
  // The right padding of 3.25rem equals the share column of the row above, 2.75rem, plus its gap
  // of 0.5rem. That puts the parts' tokens right under the row's own.
  return (
    <ul className="max-h-40 overflow-y-auto pb-1 pl-4.5 text-caption text-muted-foreground">
      {parts.map(({ name, tokens }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two files may have one name
        <li key={index} className="flex justify-between gap-2 py-0.5 pr-13">
          <span title={partName(name)} className="truncate">
            {partName(name)}
          </span>
          <span className="shrink-0 tabular-nums">{tokensLabel(tokens)}</span>
        </li>
      ))}
    </ul>
  );
}

interface CompactActionProps {
  readonly view: ContextView;
  readonly threadId: string;
  readonly directory: string;
  readonly modelID: string;
}

/** Has the conversation summed up now. How that goes comes back with the reports on the chat's context. */
function CompactAction({ view, threadId, directory, modelID }: CompactActionProps) {
  const compaction = useCompaction(threadId);
  // An answer in progress also blocks a summary. It hides the stop button too, because stopping
  // names only the session and not which work in it is meant.
  const answering = useThread(({ running }) => running);
  const running = compaction === 'running';
  // A stopped compaction is reported as 'failed', just like one that broke. This flag keeps the
  // alert away after a stop that the user asked for.
  const [stopped, setStopped] = useState(false);
  const compact = () => {
    // Cleared with each new attempt; otherwise a real failure after an earlier stop would go
    // unannounced.
    setStopped(false);
    // Nothing changes on screen because of the call itself: the label and the spinner wait until
    // the state is 'running'. A rejected call is dropped here so that it doesn't surface as an
    // unhandled rejection.
    void bridge()
      .chat.compact({ sessionID: threadId, directory, modelID })
      .catch(() => {});
  };
  // Stays the same element during a run, with only its icon and text exchanged, so it can take
  // over the focus.
  const button = useRef<HTMLButtonElement>(null);
  const stop = () => {
    // Set before the engine is asked, so that the 'failed' report finds it in place.
    setStopped(true);
    // The one that was pressed goes.
    button.current?.focus();
    void stopEngine({ sessionID: threadId, directory });
  };
  // Without any used tokens there is no conversation to sum up, so the button is off before the
  // first answer as well. An unknown or approximate size means that a summary has just been made.
  return (
    <>
      <div className="mt-2 flex gap-1">
        <Button
          ref={button}
          look="outline"
          size="small"
          // Right after a summary there is nothing but that summary to sum up.
          off={running || answering || view.sizeUnknown || view.approximate || view.fill.used === 0}
          onClick={compact}
          className="flex-1"
        >
          {running ? (
            <LoaderCircle aria-hidden="true" size={14} className="animate-spin" />
          ) : (
            <FoldVertical aria-hidden="true" size={14} />
          )}
          {running ? 'Сжимаю контекст…' : 'Сжать контекст'}
        </Button>
        {running && !answering && (
          <Button size="icon" title="Остановить сжатие" aria-label="Остановить сжатие" onClick={stop}>
            <X aria-hidden="true" size={16} />
          </Button>
        )}
      </div>
      {compaction === 'failed' && !stopped && (
        <p role="alert" className="mt-2 text-destructive">
          Не удалось сжать контекст. Попробуйте ещё раз.
        </p>
      )}
    </>
  );
}
