/*
 * Puts together the buttons under answers and questions. Both can be copied and branched off; only
 * an answer can be written again, and only a question edited. The actions decide for themselves
 * from the current message whether they show, so the two groups hold no conditions.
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
import { useGoesOn } from './use-goes-on.ts';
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
      <EditAction onEdit={onEdit} />
      <ForkAction />
      <MessageTime />
    </>
  );
}

function CopyAction() {
  const text = useMessage(writtenText);
  return text === '' ? null : <CopyButton label="Скопировать" copy={() => copyToClipboard(text)} />;
}

function writtenText({ content }: ThreadMessage): string {
  // Parts of other types become empty and are filtered out along with blank texts, so " A ", a
  // tool call and "B" give "A" and "B" with one blank line between.
  const texts = content.map((part) => (part.type === 'text' ? part.text.trim() : ''));
  return texts.filter(Boolean).join('\n\n');
}

function EditAction({ onEdit }: { onEdit: () => void }) {
  // UserMessage asks the same with 1 before it opens the editor, so the two have to change
  // together.
  return useGoesOn(1) ? (
    <ActionButton label="Изменить" onClick={onEdit}>
      <Pencil aria-hidden="true" size={16} />
    </ActionButton>
  ) : null;
}

function ReloadAction() {
  const reload = useReload();
  return reload ? (
    <ActionButton label="Сгенерировать заново" onClick={reload}>
      <RotateCw aria-hidden="true" size={16} />
    </ActionButton>
  ) : null;
}
