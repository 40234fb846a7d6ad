/*
 * Shows the dialog that asks for a new group's name and color. NewGroupDialogHost renders it while
 * group-edits.ts holds a request, so opening and closing mean setting and clearing that request.
 * Submitting calls createGroup; success closes the dialog and runs the request's callback, while
 * failure leaves it open with what was entered.
 */
import { useQueryClient } from '@tanstack/react-query';
import { type FormEvent, useEffect, useId, useState } from 'react';
import { THREAD_GROUP_NAME_MAX, type ThreadGroupColor, threadGroupColors } from '../../../contract/thread-limits.ts';
import { Button } from '../../kit/button.tsx';
import { Dialog, DialogContent, DialogDescription, DialogFooter, DialogTitle } from '../../kit/dialog.tsx';
import { TextField } from '../../kit/text-field.tsx';
import {
  closeNewGroup,
  createGroup,
  groupName,
  type NewGroupRequest,
  useNewGroupRequest,
} from '../edits/group-edits.ts';
import { ColorSwatch, GROUP_COLOR_LABEL } from './group-colors.ts';

/** The dialog for a new group, while somebody asks for one. */
export function NewGroupDialogHost() {
  const request = useNewGroupRequest();
  // The effect only returns closeNewGroup as its cleanup. The request lives outside React, and
  // would open the dialog again at the next mount if it weren't cleared.
  useEffect(() => closeNewGroup, []);
  return request && <NewGroupDialog request={request} />;
}

function NewGroupDialog({ request }: { readonly request: NewGroupRequest }) {
  const cache = useQueryClient();
  const [name, setName] = useState('');
  // The proposed color is just the starting value; after that the choice belongs to this state.
  const [color, setColor] = useState(request.color);
  const [busy, setBusy] = useState(false);

  const create = async (event: FormEvent) => {
    event.preventDefault();
    // Enter can submit the form as well as the button can, so the checks are made here too.
    // Without the one for busy, a second submit could ask for a second group.
    if (busy || groupName(name) === null) return;
    setBusy(true);
    const group = await createGroup(cache, { name, color });
    // Comes before the check for failure, so that the form can be used again with its name and
    // color kept.
    setBusy(false);
    if (!group) return;
    // The request is cleared before the callback runs, so a callback that asks for another group
    // doesn't have its request wiped.
    closeNewGroup();
    request.then?.(group);
  };

  // Open for as long as it is rendered. Attempts to close it are ignored while busy, so the form
  // is still there if creation fails.
  return (
    <Dialog open onOpenChange={() => !busy && closeNewGroup()}>
      <DialogContent showCloseButton={false} className="max-w-form">
        <DialogTitle>Новая группа</DialogTitle>
        <DialogDescription className="sr-only">Название и цвет новой группы чатов</DialogDescription>
        <form onSubmit={create} className="flex flex-col gap-4">
          <TextField
            label="Название группы"
            placeholder="Например, «Клиент Х»"
            value={name}
            maxLength={THREAD_GROUP_NAME_MAX}
            readOnly={busy}
            onChange={({ target }) => setName(target.value)}
          />
          <ColorChoice color={color} onChange={setColor} />
          <DialogFooter>
            <Button off={busy} onClick={closeNewGroup}>
              Отмена
            </Button>
            <Button type="submit" look="primary" disabled={groupName(name) === null} off={busy}>
              Создать
            </Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  );
}

interface ColorChoiceProps {
  readonly color: ThreadGroupColor;
  readonly onChange: (color: ThreadGroupColor) => void;
}

function ColorChoice({ color, onChange }: ColorChoiceProps) {
  // The shared name makes the browser treat the radios as one group, with arrow keys moving
  // between them. Each input is transparent and covers its label, so it takes clicks and focus
  // while the swatch is what is seen.
  const name = useId();
  return (
    <div role="radiogroup" aria-label="Цвет" className="-mx-1 flex gap-1 [&_span]:size-3.5">
      {threadGroupColors.map((choice) => (
        <label
          key={choice}
          title={GROUP_COLOR_LABEL[choice]}
          className="relative flex size-8 items-center justify-center rounded-full border border-transparent transition-colors hover:bg-muted has-checked:border-muted-foreground has-focus-visible:outline-2 has-focus-visible:outline-primary"
        >
          <input
            type="radio"
            name={name}
            aria-label={GROUP_COLOR_LABEL[choice]}
            checked={choice === color}
            onChange={() => onChange(choice)}
            className="absolute inset-0 cursor-pointer opacity-0"
          />
          <ColorSwatch color={choice} />
        </label>
      ))}
    </div>
  );
}
