/*
 * Offers up to two buttons beside a failed answer: one to run it again, one to report it. Either
 * is left out when its hook or context gives nothing to call, and running again is disabled while
 * the thread runs.
 */
import { useContext } from 'react';
import { Button } from '../../kit/button.tsx';
import { useThread } from '../../thread-runtime/use-thread.ts';
import { useReload } from '../rows/use-reload.ts';
import type { TurnView } from '../view/turn-view.ts';
import { ReportProblemContext } from './report-problem-context.ts';

/** What the person can do about an answer that failed. */
export function OutcomeActions({ view: { status, detail } }: { view: TurnView }) {
  const reload = useReload();
  const running = useThread((state) => state.running);
  // The report gets label and detail with a blank line between them, or the label alone when
  // detail is null.
  const report = useContext(ReportProblemContext);
  return (
    <span className="flex gap-1">
      {reload && (
        <Button look="outline" size="small" className="h-7" disabled={running} onClick={reload}>
          Повторить
        </Button>
      )}
      {report && (
        <Button
          size="small"
          className="h-7"
          onClick={() => report([status.label, detail].filter(Boolean).join('\n\n'))}
        >
          Сообщить о проблеме
        </Button>
      )}
    </span>
  );
}
