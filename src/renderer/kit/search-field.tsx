/*
 * Draws a search input with an icon, its text held by the caller. While there is text, Escape asks
 * for an empty value; without any, the key passes on untouched.
 */
import Search from 'lucide-react/icons/search';
import type { ComponentProps } from 'react';
import { OWN_ESCAPE } from './dialog.tsx';

/**
 * The other input props are spread last, so they win over those set here.
 */
interface SearchFieldProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange'> {
  readonly label: string;
  readonly value: string;
  readonly onChange: (text: string) => void;
}

/** Escape empties it, and only then goes to what lies around it. */
export function SearchField({ label, value, onChange, ...props }: SearchFieldProps) {
  return (
    <div className="flex h-10 min-w-0 flex-1 items-center gap-2.5 rounded-control border border-field-border/60 bg-card px-3 transition-colors focus-within:border-muted-foreground">
      <Search aria-hidden="true" size={16} className="shrink-0 text-muted-foreground" />
      <input
        type="search"
        {...(value !== '' && OWN_ESCAPE)}
        aria-label={label}
        value={value}
        onChange={({ target }) => onChange(target.value)}
        onKeyDown={(event) => {
          if (event.key !== 'Escape' || value === '') return;
          // Keeps the browser from clearing a search input by itself, so the text changes through
          // `onChange` alone.
          event.preventDefault();
          onChange('');
        }}
        className="min-w-0 flex-1 appearance-none bg-transparent text-ellipsis outline-none placeholder:text-placeholder [&::-webkit-search-cancel-button]:appearance-none"
        {...props}
      />
    </div>
  );
}
