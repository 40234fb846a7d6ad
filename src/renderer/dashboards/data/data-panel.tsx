/*
 * Shows what lies behind a picked point of a chart in three tabs: the chart's own rows, the
 * records, and the way they were computed. The picked rows flow in from the owner and are passed
 * to the first two tabs, and are also resolved to one point that can be sent to the chat. The
 * panel itself keeps only the current tab and the set of tabs opened so far.
 */
import './data.css';
import MessageSquarePlus from 'lucide-react/icons/message-square-plus';
import X from 'lucide-react/icons/x';
import { Tabs } from 'radix-ui';
import { type ReactNode, useContext, useEffect, useMemo, useRef, useState } from 'react';
import type { ShownChart } from '../../../dashboard-spec/shown/shown-spec.ts';
import { useReducedMotion } from '../../kit/use-media-query.ts';
import { pointOfRows } from '../charts/picked-points.ts';
import { ArtifactChatContext } from '../view-services.ts';
import { clientRows } from './client-rows.ts';
import { DataTable } from './data-table.tsx';
import { RecipeTab } from './recipe.tsx';
import { RecordsTab } from './records.tsx';

interface DataPanelProps {
  /**
   * Compared by identity: a new object rebuilds the row source, and the table then drops its sort
   * and page.
   */
  readonly chart: ShownChart;
  /** Of the chart, as plain text. */
  readonly title: string;
  readonly blockId: string;
  /** Rows of the chart's data. */
  readonly picked: ReadonlySet<number>;
  /**
   * The panel does not hide itself; the owner has to stop rendering it.
   */
  readonly onClose: () => void;
}

/**
 * The starting tab, the opened set and the tab list must agree on this name, or the panel would
 * open with no content.
 */
const TABLE_TAB = 'table';

/** The data behind a point of a chart. */
export function DataPanel({ chart, title, blockId, picked, onClose }: DataPanelProps) {
  const toChat = useContext(ArtifactChatContext);
  // Without a point here, or without a chat in the context, the chat button is left out.
  const point = useMemo(() => pointOfRows(chart, picked), [chart, picked]);
  const [tab, setTab] = useState(TABLE_TAB);
  // What was opened once stays as the reader has left it.
  const [opened, setOpened] = useState<ReadonlySet<string>>(new Set([TABLE_TAB]));
  // The set only grows, and is copied because React would ignore a change made to the same Set.
  const open = (name: string) => {
    setTab(name);
    setOpened(new Set([...opened, name]));
  };
  const head = useRef<HTMLDivElement>(null);
  const calm = useReducedMotion();
  // Under a tall chart it would open out of sight, as if the press had done nothing.
  // biome-ignore lint/correctness/useExhaustiveDependencies: follows what was pressed
  useEffect(() => {
    // 'nearest' does not move a header that is already in view. A change of the motion setting
    // alone does not scroll, since only `picked` triggers this.
    head.current?.scrollIntoView({ block: 'nearest', behavior: calm ? 'instant' : 'smooth' });
  }, [picked]);
  // Elements are made for all three tabs on each render, but one that was never opened is not
  // mounted, so its reading does not start.
  const tabs: readonly { readonly name: string; readonly label: string; readonly content: ReactNode }[] = [
    { name: TABLE_TAB, label: 'Таблица', content: <ChartRows chart={chart} title={title} picked={picked} /> },
    { name: 'records', label: 'Записи', content: <RecordsTab {...{ chart, title, blockId, picked }} /> },
    { name: 'recipe', label: 'Как посчитано', content: <RecipeTab blockId={blockId} /> },
  ];
  return (
    <Tabs.Root asChild value={tab} onValueChange={open}>
      <section className="data-panel" aria-label="Данные">
        <div ref={head} className="data-head">
          <Tabs.List aria-label="Данные графика" className="data-tabs">
            {tabs.map(({ name, label }) => (
              <Tabs.Trigger key={name} value={name}>
                {label}
              </Tabs.Trigger>
            ))}
          </Tabs.List>
          {toChat && point && (
            <button
              type="button"
              className="data-btn"
              aria-label="Точку — в чат"
              title="Указать на эту точку в сообщении"
              onClick={() => toChat(blockId, point)}
            >
              <MessageSquarePlus aria-hidden="true" size={14} />
              <span>В чат</span>
            </button>
          )}
          <CloseButton label="Закрыть данные" onClick={onClose} />
        </div>
        {tabs.map(({ name, content }) => (
          <Tabs.Content key={name} value={name} forceMount={opened.has(name) || undefined} className="data-tab">
            {content}
          </Tabs.Content>
        ))}
      </section>
    </Tabs.Root>
  );
}

export const CloseButton = ({ label, onClick }: { readonly label: string; readonly onClick: () => void }) => (
  <button type="button" className="data-btn" aria-label={label} title="Закрыть" onClick={onClick}>
    <X aria-hidden="true" size={16} />
  </button>
);

function ChartRows({ chart, title, picked }: Pick<DataPanelProps, 'chart' | 'title' | 'picked'>) {
  // A source made anew on each render would look like another table to `DataTable`, which would
  // then go back to the unsorted first page.
  const source = useMemo(() => clientRows(chart.data.columns, chart.data.rows), [chart]);
  return <DataTable source={source} picked={picked} label={title} />;
}
