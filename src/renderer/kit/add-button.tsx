import Plus from 'lucide-react/icons/plus';
import type { ComponentProps } from 'react';
import { Button } from './button.tsx';

interface AddButtonProps extends Omit<ComponentProps<typeof Button>, 'look' | 'children'> {
  readonly label: string;
  /** Where it opens a form: whether that is open, and what the button is called then. */
  readonly isOpen?: boolean;
  readonly closeLabel?: string;
}

/** Adds something to a list. */
export function AddButton({ label, isOpen, closeLabel = 'Отмена', ...props }: AddButtonProps) {
  return (
    <Button look="outline" size="small" aria-expanded={isOpen} {...props}>
      {!isOpen && <Plus aria-hidden="true" size={14} />}
      {isOpen ? closeLabel : label}
    </Button>
  );
}
