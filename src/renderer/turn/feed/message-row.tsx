import ChevronLeft from 'lucide-react/icons/chevron-left';
import ChevronRight from 'lucide-react/icons/chevron-right';
import { type ComponentProps, type ReactNode, use } from 'react';
import { Button } from '../../kit/button.tsx';
import { createPiece } from '../../kit/create-piece.tsx';
import { mergeClasses } from '../../kit/merge-classes.ts';
import { useMessage, useThread, useThreadRuntime } from '../../thread-runtime/use-thread.ts';
import { StretchStageContext } from './stretch-stage.ts';

const Row = createPiece('article', 'message-row', 'group/row flex flex-col pt-1 empty:min-h-40');

/** One message of the feed. The row is there before its contents are drawn. */
export function MessageRow({ children, ...props }: ComponentProps<typeof Row>) {
  const stage = use(StretchStageContext);
  const id = useMessage((message) => message.id);
  return (
    <Row data-message={id} {...props}>
      {stage !== 'places' && children}
    </Row>
  );
}

/** The row of a message, where it is shown. */
export function rowOf(feed: ParentNode, messageId: string): HTMLElement | null {
  return feed.querySelector<HTMLElement>(`[data-message="${CSS.escape(messageId)}"]`);
}

/** The buttons under a message. Its place is always there; the buttons are made when it first comes near the view. */
export function ActionBar({ className, children }: { className?: string; children: ReactNode }) {
  const stage = use(StretchStageContext);
  return (
    <div
      // The list is read out as it grows; the times in it aren't.
      aria-live="off"
      className={mergeClasses(
        'flex h-8 items-center opacity-0 transition-opacity **:[button]:text-muted-foreground **:[button]:hover:text-foreground group-hover/row:opacity-100 has-focus-visible:opacity-100',
        className,
      )}
    >
      {stage === 'whole' && children}
    </div>
  );
}

/** Goes through the variants that the person's edits and repeats have made. */
export function BranchPicker() {
  const { id, variants } = useMessage((message) => message);
  return variants ? <VariantPicker messageId={id} {...variants} /> : null;
}

interface VariantPickerProps {
  readonly messageId: string;
  readonly index: number;
  readonly count: number;
}

function VariantPicker({ messageId, index, count }: VariantPickerProps) {
  const { thread } = useThreadRuntime();
  const running = useThread((state) => state.running);
  const go = (to: number) => thread.switchVariant(messageId, to);
  return (
    <div data-variants="" className="flex items-center gap-1 text-caption text-muted-foreground tabular-nums">
      <Button
        size="icon"
        className="text-muted-foreground"
        aria-label="Предыдущий вариант"
        off={running || index === 0}
        onClick={() => go(index - 1)}
      >
        <ChevronLeft aria-hidden="true" size={16} />
      </Button>
      {index + 1} / {count}
      <Button
        size="icon"
        className="text-muted-foreground"
        aria-label="Следующий вариант"
        off={running || index === count - 1}
        onClick={() => go(index + 1)}
      >
        <ChevronRight aria-hidden="true" size={16} />
      </Button>
    </div>
  );
}
