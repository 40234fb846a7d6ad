/*
 * Draws the actions for a message. Answers and questions share copying, forking and the time; an
 * answer can also be written again, and a question edited through the handler that the caller
 * passes in. Copying takes its text from `useMessage`, so no message is handed down as a prop.
 */
import Pencil from 'lucide-react/icons/pencil';
import RotateCw from 'lucide-react/icons/rotate-cw';
import { CopyButton } from '../../kit/clipboard/copy-button.tsx';
import { copyToClipboard } from '../../kit/clipboard/copy-text.ts';
import type { ThreadMessage } from '../../thread-runtime/thread-message.ts';
import { useMessage } from '../../thread-runtime/use-thread.ts';
import { ActionButton } from './action-button.tsx';
import { ForkAction } from './fork-action.tsx';
import { MessageTime } from './message-time.tsx';
import { useReload } from './use-reload.ts';

export function AssistantMessageActions() {
  return (
    <>
      <CopyAction />
      <ReloadAction />
      <ForkAction />
      <MessageTime />
    </>
  );
}

export function UserMessageActions({ onEdit }: { onEdit: () => void }) {
  return (
    <>
      <CopyAction />
      <ActionButton label="Изменить" onClick={onEdit}>
        <Pencil aria-hidden="true" size={16} />
      </ActionButton>
      <ForkAction />
      <MessageTime />
    </>
  );
}

/**
 * Without any written text, as in an answer that has only tool calls so far, there is no button.
 */
function CopyAction() {
  const text = useMessage(writtenText);
  return text === '' ? null : <CopyButton label="Скопировать" copy={() => copyToClipboard(text)} />;
}

/**
 * Parts other than text become '' and are filtered out with the blank ones: ' a ', a tool call and
 * 'b' give two paragraphs, 'a' and 'b'.
 */
function writtenText({ content }: ThreadMessage): string {
  const texts = content.map((part) => (part.type === 'text' ? part.text.trim() : ''));
  return texts.filter(Boolean).join('\n\n');
}

function ReloadAction() {
  return (
    <ActionButton label="Сгенерировать заново" onClick={useReload()}>
      <RotateCw aria-hidden="true" size={16} />
    </ActionButton>
  );
}
