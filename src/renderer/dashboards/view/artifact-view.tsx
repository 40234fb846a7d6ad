/*
 * Draws a whole dashboard, be it live, on paper or as a picture. The blocks are laid out in rows,
 * and each goes to the view for its kind. Whether anything can be pressed travels down by context,
 * so nested views needn't be handed it. In the other direction, the view of a finding calls back
 * with block ids, and the article looks those blocks up in its own DOM, flashes them and scrolls
 * to one.
 */
import './dashboards.css';
import MessageSquarePlus from 'lucide-react/icons/message-square-plus';
import { useContext, useMemo, useRef } from 'react';
import type { ShownBlock, ShownSpec } from '../../../dashboard-spec/shown/shown-spec.ts';
import { useReducedMotion } from '../../kit/use-media-query.ts';
import { buildCategoryMap } from '../charts/chart-colors.ts';
import type { CategoryColors } from '../charts/chart-context.ts';
import { ArtifactChatContext, ControlsContext, type PointChatAt, PrintContext } from '../view-services.ts';
import { artifactLayout } from './artifact-layout.ts';
import { ChartView } from './chart-view.tsx';
import { InsightView, NoteView } from './insight-view.tsx';
import { NumberView } from './number-view.tsx';
import { blockTitle, isRefuted } from './plain-text.ts';
import { InlineText } from './rich-text.tsx';
import { TableView } from './table-view.tsx';

interface ArtifactViewProps {
  readonly spec: ShownSpec;
  /** On paper nothing can be pressed. */
  readonly print?: boolean;
  readonly controls?: boolean;
}

/**
 * Indexed by the width of a cell, so a new entry in ROW_WIDTHS needs its class here too.
 */
const SPANS = { '1/3': 'span-third', '1/2': 'span-half', '2/3': 'span-two-thirds', '1': 'span-full' } as const;

/** A whole dashboard: its title and its blocks in their rows. */
export function ArtifactView({ spec, print = false, controls = true }: ArtifactViewProps) {
  const article = useRef<HTMLElement>(null);
  // Built from the whole spec rather than chart by chart, so all charts of a dashboard take their
  // category colours from the same map.
  const categories = useMemo(() => buildCategoryMap(spec), [spec]);
  const rows = useMemo(() => artifactLayout(spec), [spec]);
  const calm = useReducedMotion();
  const toChat = useContext(ArtifactChatContext);
  // Paper wins over controls, which are on by default: print alone is enough to switch them off.
  const isLive = controls && !print;
  // Looks only inside this article, since another dashboard in the document may hold the same ids.
  // CSS.escape keeps an id with quotes or other special characters from breaking the selector. Ids
  // without a block add nothing. The blocks follow the order of the ids, so the scroll goes to the
  // first id that was found, not to the topmost block.
  const showEvidence = (ids: readonly string[]) => {
    const blocks = ids.flatMap((id) => [
      ...(article.current?.querySelectorAll<HTMLElement>(`[data-block="${CSS.escape(id)}"]`) ?? []),
    ]);
    for (const block of blocks) flash(block);
    blocks[0]?.scrollIntoView({ block: 'center', behavior: calm ? 'instant' : 'smooth' });
  };

  return (
    <PrintContext value={print}>
      <ControlsContext value={isLive}>
        <article ref={article} className="artifact">
          <h1 className="artifact-title">{spec.title}</h1>
          {spec.label && <p className="artifact-label">{spec.label}</p>}
          {rows.map(({ key, cells }) => (
            <div key={key} className="artifact-row">
              {cells.map(({ block, width }) => (
                <section
                  key={block.id}
                  data-block={block.id}
                  data-kind={block.kind}
                  className={['artifact-block', SPANS[width], `k-${block.kind}`, isAnomaly(block) && 'anomaly']
                    .filter(Boolean)
                    .join(' ')}
                >
                  <BlockBody spec={spec} block={block} categories={categories} onEvidence={showEvidence} />
                  {isLive && toChat && <ToChatButton spec={spec} block={block} toChat={toChat} />}
                </section>
              ))}
            </div>
          ))}
        </article>
      </ControlsContext>
    </PrintContext>
  );
}

/**
 * A refuted anomaly is drawn without the mark.
 */
const isAnomaly = (block: ShownBlock) => block.kind === 'insight' && block.variant === 'anomaly' && !isRefuted(block);

/** Begins anew where it was still going on. */
function flash(block: HTMLElement): void {
  block.classList.remove('flash');
  // Reading the width makes the browser apply the removal at once. Without it, removing and adding
  // the class would cancel out, and a flash under way would simply run on.
  void block.offsetWidth;
  block.classList.add('flash');
}

interface BlockBodyProps {
  readonly spec: ShownSpec;
  readonly block: ShownBlock;
  readonly categories: CategoryColors;
  /** Shows the blocks that a finding stands on. */
  readonly onEvidence: (ids: readonly string[]) => void;
}

/**
 * Only charts need the shared categories, and only findings can point at other blocks.
 */
function BlockBody({ spec, block, categories, onEvidence }: BlockBodyProps) {
  switch (block.kind) {
    case 'section':
      return (
        <h2>
          <InlineText spec={spec} text={block.title} />
        </h2>
      );
    case 'number':
      return <NumberView spec={spec} block={block} />;
    case 'chart':
      return <ChartView spec={spec} block={block} categories={categories} />;
    case 'table':
      return <TableView spec={spec} block={block} />;
    case 'insight':
      return <InsightView spec={spec} block={block} onEvidence={onEvidence} />;
    case 'note':
      return <NoteView spec={spec} block={block} />;
  }
}

interface ToChatButtonProps {
  readonly spec: ShownSpec;
  readonly block: ShownBlock;
  readonly toChat: PointChatAt;
}

/**
 * Passes the block's id without a point, so the chat is pointed at the block as a whole. The label
 * carries the block's title, because the visible text is the same on every such button.
 */
function ToChatButton({ spec, block, toChat }: ToChatButtonProps) {
  return (
    <button
      type="button"
      className="to-chat"
      aria-label={`В чат: ${blockTitle(spec, block)}`}
      title="Указать на этот блок в сообщении"
      onClick={() => toChat(block.id)}
    >
      <MessageSquarePlus aria-hidden="true" size={14} />В чат
    </button>
  );
}
