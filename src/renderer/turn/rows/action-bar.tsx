import { type ReactNode, use } from 'react';
import { mergeClasses } from '../../kit/merge-classes.ts';
import { StretchStageContext } from '../feed/stretch-stage.ts';

/** Its place is always there; what stands in it is made when it first comes near the view. */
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
