import { type ComponentProps, useId } from 'react';
import { mergeClasses } from './merge-classes.ts';

/** Its ring isn't of the accent's colour, in which an empty field would look like a mistake. */
export function TextField({ label, className, ...props }: ComponentProps<'input'> & { label: string }) {
  const id = useId();
  return (
    <div className="flex flex-col gap-1.5">
      <label htmlFor={id} className="text-small font-medium text-muted-foreground">
        {label}
      </label>
      <input
        id={id}
        className={mergeClasses(
          'h-10 rounded-control border border-field-border bg-card px-3 -outline-offset-1 outline-muted-foreground transition-colors',
          className,
        )}
        {...props}
      />
    </div>
  );
}
