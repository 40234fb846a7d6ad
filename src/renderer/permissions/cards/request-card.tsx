import type { LucideIcon } from 'lucide-react';
import { type ReactNode, useEffect, useId } from 'react';
import { Button } from '../../kit/button.tsx';
import { focusComposer } from '../../kit/focus-composer.ts';
import { focusTaken } from '../../kit/focus-return.ts';
import type { PermissionRequest } from '../permission-request.ts';

export interface RequestCardProps<Answer> {
  readonly request: PermissionRequest;
  /** An answer is on its way. */
  readonly busy: boolean;
  readonly onAnswer: (answer: Answer) => void;
}

interface CardProps<Answer> extends Pick<RequestCardProps<Answer>, 'busy' | 'onAnswer'> {
  readonly icon: LucideIcon;
  readonly label: string;
  /** The first is the one that lets the agent go on. */
  readonly answers: readonly (readonly [answer: Answer, label: string])[];
  readonly children: ReactNode;
}

/** Asks between the messages and the message field, and leaves the focus to whoever writes there. */
export function RequestCard<Answer extends string>({
  icon: Icon,
  label,
  busy,
  answers,
  onAnswer,
  children,
}: CardProps<Answer>) {
  const textId = useId();
  useEffect(
    () => () => {
      // Whoever answered by keyboard goes on with the next card, or with their message.
      if (focusTaken()) return;
      const next = document.querySelector<HTMLElement>('[data-decision]');
      if (next) next.focus();
      else focusComposer();
    },
    [],
  );
  return (
    <div
      role="alertdialog"
      aria-label={label}
      aria-describedby={textId}
      aria-busy={busy}
      data-decision=""
      tabIndex={-1}
      className="mb-3 flex animate-appear gap-2.5 rounded-box border border-border bg-card px-4 py-3.5 text-small shadow-raised outline-none"
    >
      <Icon aria-hidden="true" size={18} className="mt-px shrink-0 text-muted-foreground" />
      <div className="flex min-w-0 flex-1 flex-col gap-2">
        <div id={textId} className="flex flex-col gap-2">
          {children}
        </div>
        <div className="flex animate-settle flex-wrap gap-2 pt-1">
          {answers.map(([answer, text], index) => (
            <Button
              key={answer}
              look={index === 0 ? 'primary' : 'outline'}
              size="small"
              className="min-w-14"
              off={busy}
              onClick={() => onAnswer(answer)}
            >
              {text}
            </Button>
          ))}
        </div>
      </div>
    </div>
  );
}
