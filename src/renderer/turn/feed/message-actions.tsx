/*
 * Draws the buttons and the time under a message: both sides get copy and fork, an answer also
 * reload, a question also edit. Copy and fork find out through useMessage which message they stand
 * under, and an action with nothing to offer draws nothing. Edit and fork go through
 * withWholeThread, so they act only once no part of the thread is missing. The branching itself is
 * left to whoever supplies ForkProvider; it is handed the position and the messages.
 */
import GitBranch from 'lucide-react/icons/git-branch';
import Pencil from 'lucide-react/icons/pencil';
import RotateCw from 'lucide-react/icons/rotate-cw';
import { createContext, type ReactNode, useContext } from 'react';
import { answerHtml } from '../../answer/answer-html.ts';
import { Button } from '../../kit/button.tsx';
import { CopyButton } from '../../kit/copy-button.tsx';
import { copyRichToClipboard, copyToClipboard } from '../../kit/copy-to-clipboard.ts';
import { Hint } from '../../kit/tooltip.tsx';
import type { ThreadMessage } from '../../thread-runtime/thread-message.ts';
import { useMessage, useThreadRuntime } from '../../thread-runtime/use-thread.ts';
import type { KnownMessage } from '../messages/known-messages.ts';
import { ASK_AGAIN, useAdvisedToAskAgain, useGoesOn, useReload } from './ask-again.ts';
import { rowOf } from './message-row.tsx';
import { MessageTime } from './message-time.tsx';
import { withWholeThread } from './missing-messages.tsx';

export function AssistantMessageActions() {
  return (
    <>
      <CopyAction copy={copyAnswer} />
      <ReloadAction />
      <ForkAction />
      <MessageTime />
    </>
  );
}

export function UserMessageActions({ onEdit }: { onEdit: () => void }) {
  return (
    <>
      <CopyAction copy={copyToClipboard} />
      <EditAction onEdit={onEdit} />
      <ForkAction />
      <MessageTime />
    </>
  );
}

function CopyAction({ copy }: { readonly copy: (text: string, messageId: string) => Promise<boolean> }) {
  const text = useMessage(writtenText);
  const id = useMessage((message) => message.id);
  // A message without written words, such as one of attachments alone, gets no copy button.
  return text === '' ? null : <CopyButton label="Скопировать" copy={() => copy(text, id)} />;
}

/** What the engine wrote for itself when the chat got too long is no part of the answer. */
const ANSWER_TEXT = '.answer:not([data-compaction-divider] *)';

/** The text as it was written, and as it is drawn for programs that can show it so. */
function copyAnswer(text: string, messageId: string): Promise<boolean> {
  // When the row isn't found the list is empty, and the plain text is still handed on beside
  // whatever answerHtml makes of no elements.
  const drawn = rowOf(document, messageId)?.querySelectorAll(ANSWER_TEXT) ?? [];
  return copyRichToClipboard(text, answerHtml([...drawn]));
}

function writtenText({ content }: ThreadMessage): string {
  // Parts that aren't text become empty strings and are dropped with the blank ones, so they leave
  // no gaps: «Да », a tool call and « Нет» give «Да» and «Нет» with one empty line between.
  const texts = content.map((part) => (part.type === 'text' ? part.text.trim() : ''));
  return texts.filter(Boolean).join('\n\n');
}

function EditAction({ onEdit }: { onEdit: () => void }) {
  const { thread } = useThreadRuntime();
  return useGoesOn(1) ? (
    <ActionButton label="Изменить" onClick={() => void withWholeThread(thread, onEdit)}>
      <Pencil aria-hidden="true" size={16} />
    </ActionButton>
  ) : null;
}

function ReloadAction() {
  const reload = useReload();
  const isAdvised = useAdvisedToAskAgain();
  return reload && !isAdvised ? (
    <ActionButton label={ASK_AGAIN} onClick={reload}>
      <RotateCw aria-hidden="true" size={16} />
    </ActionButton>
  ) : null;
}

interface ActionButtonProps {
  readonly label: string;
  readonly onClick: () => void;
  /** Its icon. */
  readonly children: ReactNode;
}

function ActionButton({ label, onClick, children }: ActionButtonProps) {
  return (
    <Hint text={label}>
      <Button size="icon" aria-label={label} onClick={onClick}>
        {children}
      </Button>
    </Hint>
  );
}

/** The message at which a chat is to branch off. */
export interface ForkTarget {
  /**
   * Counts from 0 within the `messages` of the same target, so the two belong together.
   */
  readonly index: number;
  readonly messages: readonly KnownMessage[];
}

/**
 * The default null hides the fork button where no provider stands above, just as a provided null
 * does.
 */
const ForkContext = createContext<((target: ForkTarget) => void) | null>(null);

/** Null for a chat that can't be branched. */
export const ForkProvider = ForkContext.Provider;

function ForkAction() {
  const onFork = useContext(ForkContext);
  const { thread } = useThreadRuntime();
  const id = useMessage((message) => message.id);
  const goesOn = useGoesOn(0);
  // The hooks all stand above this return, as React needs them in the same order at each render.
  if (onFork === null || !goesOn) return null;
  const fork = () => {
    // Read when the fork runs, not when the button is drawn: earlier messages may have arrived in
    // between and shifted the position. With 26 put in front, index 3 becomes 29.
    const { messages } = thread.state;
    onFork({ index: messages.findIndex((message) => message.id === id), messages });
  };
  return (
    <ActionButton label="Создать ветку" onClick={() => void withWholeThread(thread, fork)}>
      <GitBranch aria-hidden="true" size={16} />
    </ActionButton>
  );
}
