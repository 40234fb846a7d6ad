/*
 * Lays out an answer: its parts, then a line with the variant picker and the action bar. Picker
 * and actions come once the message has stopped running, but the bar is there throughout and holds
 * their place.
 */
import { useMessage } from '../../thread-runtime/use-thread.ts';
import { AssistantParts } from '../feed/assistant-parts.tsx';
import type { TurnContext } from '../feed/use-turn-view.ts';
import { ActionBar } from './action-bar.tsx';
import { BranchPicker } from './branch-picker.tsx';
import { AssistantMessageActions } from './message-actions.tsx';
import { MessageRow } from './message-row.tsx';

export function AssistantMessage(context: TurnContext) {
  // Used as the key of the parts, so their state starts afresh when another message takes this
  // place.
  const id = useMessage((message) => message.id);
  const running = useMessage(({ status }) => status?.type === 'running');
  return (
    <MessageRow aria-label="Ассистент" data-assistant-message="">
      <AssistantParts key={id} {...context} />
      {/* As under a question, the picker stands at the message's edge. */}
      <div className="-mx-2 flex">
        {!running && <BranchPicker />}
        <ActionBar className="group-last/row:group-last/stretch:opacity-100 group-data-running/feed:invisible">
          {!running && <AssistantMessageActions />}
        </ActionBar>
      </div>
    </MessageRow>
  );
}
