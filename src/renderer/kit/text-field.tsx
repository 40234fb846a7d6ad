import { type ComponentProps, useId } from 'react';
import { createPiece } from './create-piece.tsx';

/** Its ring isn't of the accent's colour, in which an empty field would look like a mistake. */
const FIELD =
  'w-full min-w-0 rounded-control border border-field-border bg-card px-3 -outline-offset-1 outline-muted-foreground transition-colors placeholder:text-placeholder read-only:text-muted-foreground disabled:cursor-not-allowed disabled:opacity-60 aria-invalid:border-destructive';

export const Input = createPiece('input', 'input', `${FIELD} h-10 text-ellipsis`);

/** Grows with its text where the height isn't given; the person may draw it larger. */
export const TextArea = createPiece('textarea', 'text-area', `${FIELD} resize-y py-2`);

export function TextField({ label, ...props }: ComponentProps<'input'> & { label: string }) {
  const id = useId();
  return (
    <div className="flex flex-col gap-1.5">
      <label htmlFor={id} className="text-small font-medium text-muted-foreground">
        {label}
      </label>
      <Input id={id} {...props} />
    </div>
  );
}
