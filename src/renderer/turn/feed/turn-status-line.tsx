/*
 * Shows how an answer stands in one line, which is a live region so that changes are read aloud;
 * statusLine supplies both the words and the kind, which decides the colour and whether the
 * breathing mark appears.
 */
import { OrvantaMark } from '../../kit/orvanta-mark.tsx';
import type { ThreadMessage } from '../../thread-runtime/thread-message.ts';
import { statusLine } from '../view/status-line.ts';

const MARK_SIZE = 14;

export function TurnStatusLine({ message }: { message: ThreadMessage }) {
  const { kind, label } = statusLine(message);
  return (
    <p
      role="status"
      className={`flex not-first:mt-3 gap-2 text-small ${kind === 'failed' ? 'text-destructive' : 'text-muted-foreground'}`}
    >
      {kind === 'working' && (
        <span className="flex h-5 items-center">
          <OrvantaMark size={MARK_SIZE} className="animate-breathe" />
        </span>
      )}
      <span className="min-w-0 wrap-anywhere">{label}</span>
    </p>
  );
}
