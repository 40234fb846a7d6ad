/*
 * Shows the chat's permission mode on a button and offers the modes in a menu above it. The picker
 * keeps no choice of its own: the label, icon and check mark follow `value`, and a choice is only
 * reported through `onChange`. However the menu closes, the focus is led back to the message
 * field.
 */
import type { LucideIcon } from 'lucide-react';
import Check from 'lucide-react/icons/check';
import ShieldCheck from 'lucide-react/icons/shield-check';
import Sparkles from 'lucide-react/icons/sparkles';
import { Button } from '../kit/button.tsx';
import { DropdownMenu, DropdownMenuContent, DropdownMenuItem, DropdownMenuTrigger } from '../kit/dropdown-menu.tsx';
import { focusComposer, returnToComposer } from '../kit/focus-composer.ts';
import type { PermissionMode } from './permission-mode.ts';

interface ModeChoice {
  readonly value: PermissionMode;
  readonly label: string;
  readonly description: string;
  readonly icon: LucideIcon;
}

/**
 * It stands apart from the list because the picker also needs it as a fallback that is surely
 * defined.
 */
const AUTO_MODE: ModeChoice = {
  value: 'auto',
  label: 'Авто',
  description:
    'Работаю сам и ничего не спрашиваю, в том числе за пределами папки чата. Команды и файлы, которые запускаются сами, недоступны в любом режиме.',
  icon: Sparkles,
};

/**
 * The menu has the same order. A further `PermissionMode` needs an entry here, or the button would
 * call it «Авто».
 */
const MODES: readonly ModeChoice[] = [
  AUTO_MODE,
  {
    value: 'ask-edits',
    label: 'Ручной',
    description: 'Работаю сам только в папке чата. Всё, что за её пределами, — с вашего разрешения.',
    icon: ShieldCheck,
  },
];

interface PermissionModePickerProps {
  readonly value: PermissionMode;
  readonly disabled: boolean;
  /**
   * Also called when the current mode is chosen again, as the menu doesn't compare the two.
   */
  readonly onChange: (mode: PermissionMode) => void;
}

/** Whether the agent may decide by itself in this chat. */
export function PermissionModePicker({ value, disabled, onChange }: PermissionModePickerProps) {
  // `find` may give undefined as far as the types know; both present modes have an entry.
  const { label, icon: Icon } = MODES.find((mode) => mode.value === value) ?? AUTO_MODE;
  // The mode is part of the button's `aria-label`, so it is still announced where a narrow field
  // hides the visible word. Unchecked entries keep an invisible check mark, which holds its room
  // and lets all descriptions wrap at the same width.
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button
          size="small"
          disabled={disabled}
          aria-label={`Режим разрешений: ${label}`}
          className="gap-1.5 text-muted-foreground hover:text-foreground data-[state=open]:bg-muted"
        >
          <Icon aria-hidden="true" size={15} />
          {/* In a narrow field the model's name needs the room. */}
          <span className="@max-sm:hidden">{label}</span>
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent
        side="top"
        align="start"
        // At once: the next letter may come before the menu has faded.
        onEscapeKeyDown={focusComposer}
        onCloseAutoFocus={returnToComposer}
        className="w-88"
      >
        {MODES.map((mode) => (
          <DropdownMenuItem
            key={mode.value}
            role="menuitemradio"
            aria-checked={mode.value === value}
            onSelect={() => onChange(mode.value)}
            className="items-start py-2"
          >
            <mode.icon aria-hidden="true" className="mt-0.5" />
            <span className="min-w-0 flex-1">
              <span className="block font-medium">{mode.label}</span>
              <span className="block text-muted-foreground">{mode.description}</span>
            </span>
            <span className={mode.value === value ? 'mt-0.5' : 'invisible'}>
              <Check aria-hidden="true" />
            </span>
          </DropdownMenuItem>
        ))}
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
