/*
 * Shows a small popover at a link with a button for each place where links can open. The parent
 * holds the open state: closing is only reported through onClose, and a choice goes to onChoose
 * after it has been saved, if it is to be remembered.
 */
import { type RefObject, useState } from 'react';
import { Button } from '../../kit/button.tsx';
import { focusTaken } from '../../kit/focus-return.ts';
import { Popover, PopoverAnchor, PopoverContent } from '../../kit/popover.tsx';
import { LINK_OPENINGS, type LinkOpening, saveLinkOpening } from './link-opening.ts';

const TITLE = 'Где открывать ссылки?';
const GAP_PX = 6;

interface LinkQuestionProps {
  readonly link: RefObject<HTMLAnchorElement | null>;
  readonly open: boolean;
  /**
   * Called when the popover asks to be closed, not when a button is pressed; the parent must see
   * to that in onChoose.
   */
  readonly onClose: () => void;
  /**
   * Never gets 'ask', since no button is made for it.
   */
  readonly onChoose: (choice: LinkOpening) => void;
}

/** Asks under a link where it is to open. */
export function LinkQuestion({ link, open, onClose, onChoose }: LinkQuestionProps) {
  const returnFocus = () => {
    // Focus goes back to the link only if nothing else has claimed it meanwhile.
    if (!focusTaken()) link.current?.focus();
  };
  return (
    <Popover open={open} onOpenChange={(next) => !next && onClose()}>
      <PopoverAnchor virtualRef={link} />
      <PopoverContent
        aria-label={TITLE}
        align="start"
        sideOffset={GAP_PX}
        // The second press of a double click doesn't take it away.
        onInteractOutside={(press) => link.current?.contains(press.target as Node) && press.preventDefault()}
        onCloseAutoFocus={returnFocus}
      >
        <Choices onChoose={onChoose} />
      </PopoverContent>
    </Popover>
  );
}

function Choices({ onChoose }: Pick<LinkQuestionProps, 'onChoose'>) {
  const [remembered, setRemembered] = useState(true);
  const choose = (choice: LinkOpening) => {
    // Saved before the parent hears of it, so that a parent that reads the setting again finds the
    // new one. With the box unticked, the choice holds for this link only and the question will
    // come again.
    if (remembered) saveLinkOpening(choice);
    onChoose(choice);
  };
  return (
    <div className="flex flex-col gap-2">
      <p className="font-medium">{TITLE}</p>
      {LINK_OPENINGS.filter(({ value }) => value !== 'ask').map(({ value, label }) => (
        <Button key={value} look="outline" size="small" onClick={() => choose(value)}>
          {label}
        </Button>
      ))}
      <label className="flex items-center gap-2 text-muted-foreground">
        <input
          type="checkbox"
          checked={remembered}
          onChange={({ target }) => setRemembered(target.checked)}
          className="accent-primary"
        />
        Запомнить выбор
      </label>
    </div>
  );
}
