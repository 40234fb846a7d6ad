import { useState } from 'react';
import type { ComposerSkill } from '../../composer/skills/composer-skill.ts';
import { SkillAwareText } from '../../composer/skills/skill-aware-text.tsx';
import { useMessage, useThreadRuntime } from '../../thread-runtime/use-thread.ts';
import { ActionBar } from './action-bar.tsx';
import { BranchPicker } from './branch-picker.tsx';
import { editKey } from './edit-key.ts';
import { UserMessageActions } from './message-actions.tsx';
import { MessageRow } from './message-row.tsx';
import { useGoesOn } from './use-goes-on.ts';
import { UserEditComposer } from './user-edit-composer.tsx';

/** What stands in the person's place: their own words, or a note that the application wrote. */
export function UserMessage({ skills }: { skills: readonly ComposerSkill[] }) {
  const note = useMessage(({ metadata }) => metadata?.custom.note !== undefined);
  return note ? <ServiceNote /> : <PersonMessage skills={skills} />;
}

function PersonMessage({ skills }: { skills: readonly ComposerSkill[] }) {
  const { thread, edits } = useThreadRuntime();
  const message = useMessage((state) => state);
  // A long chat has many who ask.
  const [editing, setEditing] = useState(() => edits.size > 0 && edits.has(editKey(thread, message)));
  // In an older variant it can only be read, though a change of the same place or text may wait elsewhere.
  const goesOn = useGoesOn(1);
  return (
    <MessageRow aria-label="Вы" data-user-message="" className="items-end">
      {editing && goesOn ? (
        <UserEditComposer onEnd={() => setEditing(false)} />
      ) : (
        <>
          <p
            data-find-text=""
            className="max-w-4/5 rounded-box rounded-br-control bg-muted px-4 py-2.5 text-answer whitespace-pre-wrap wrap-anywhere"
          >
            {message.content.map((part, index) =>
              // biome-ignore lint/suspicious/noArrayIndexKey: a sent message never changes
              part.type === 'text' ? <SkillAwareText key={index} text={part.text} skills={skills} /> : null,
            )}
          </p>
          {/* The picker stands at the message's edge, where the actions beside it can't move it. */}
          <div className="-mx-2 flex">
            <ActionBar>
              <UserMessageActions onEdit={() => setEditing(true)} />
            </ActionBar>
            <BranchPicker />
          </div>
        </>
      )}
    </MessageRow>
  );
}

function ServiceNote() {
  const content = useMessage((message) => message.content);
  return (
    <MessageRow
      aria-label="Примечание"
      data-service-note=""
      className="pb-8 text-center text-small text-balance whitespace-pre-wrap text-muted-foreground wrap-anywhere"
    >
      <p>{content.map((part) => (part.type === 'text' ? part.text : ''))}</p>
    </MessageRow>
  );
}
