/*
 * Shows which variant of a message is open and steps to its neighbours. The message supplies the
 * index and the count, and a step goes to the thread by the message's id, so no choice is kept
 * here. A message without variants gets no picker.
 */
import ChevronLeft from 'lucide-react/icons/chevron-left';
import ChevronRight from 'lucide-react/icons/chevron-right';
import { Button } from '../../kit/button.tsx';
import { useMessage, useThread, useThreadRuntime } from '../../thread-runtime/use-thread.ts';

/** Goes through the variants that the person's edits and repeats have made. */
export function BranchPicker() {
  const { id, variants } = useMessage((message) => message);
  return variants ? <VariantPicker messageId={id} {...variants} /> : null;
}

interface VariantPickerProps {
  readonly messageId: string;
  /**
   * Counted from zero: with a count of 3, index 0 reads "1 / 3", and index 2 is the last.
   */
  readonly index: number;
  readonly count: number;
}

function VariantPicker({ messageId, index, count }: VariantPickerProps) {
  const { thread } = useThreadRuntime();
  const running = useThread((state) => state.running);
  // The range isn't checked here: the conditions on the two buttons rule out -1 and count.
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
