import type { ComponentProps } from 'react';

const LOOKS = {
  primary: 'bg-primary text-primary-foreground hover:bg-primary-hover',
  plain: 'text-foreground hover:bg-muted',
};

type ButtonProps = ComponentProps<'button'> & { look?: keyof typeof LOOKS };

export function Button({ look = 'plain', className = '', ...props }: ButtonProps) {
  return (
    <button
      type="button"
      className={`inline-flex h-10 items-center justify-center gap-2 rounded-control px-4 font-medium transition-colors disabled:pointer-events-none disabled:opacity-60 ${LOOKS[look]} ${className}`}
      {...props}
    />
  );
}
