import type { ComponentProps } from 'react';

const LOOKS = {
  primary: 'bg-primary text-primary-foreground hover:bg-primary-hover',
  plain: 'text-foreground hover:bg-muted',
};

const SIZES = {
  normal: 'h-10 px-4',
  small: 'h-8 px-2.5 text-small',
};

type ButtonProps = ComponentProps<'button'> & { look?: keyof typeof LOOKS; size?: keyof typeof SIZES };

export function Button({ look = 'plain', size = 'normal', className = '', ...props }: ButtonProps) {
  return (
    <button
      type="button"
      className={`inline-flex items-center justify-center gap-2 rounded-control font-medium transition-colors disabled:pointer-events-none disabled:opacity-60 ${LOOKS[look]} ${SIZES[size]} ${className}`}
      {...props}
    />
  );
}
