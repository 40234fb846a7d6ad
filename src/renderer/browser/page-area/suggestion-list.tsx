import type { ViewBox, WebControl } from '../../../platform/messages/web-view.ts';
import { mergeClasses } from '../../kit/merge-classes.ts';
import { listPlace } from './list-place.ts';

interface SuggestionListProps {
  readonly control: Extract<WebControl, { type: 'suggestions' }>;
  /** In which the field lies. */
  readonly area: Pick<ViewBox, 'width' | 'height'>;
  readonly active: number;
  readonly onChoose: (value: string) => void;
}

/** What may be written into a field of the page, which keeps the keyboard. */
export function SuggestionList({ control, area, active, onChoose }: SuggestionListProps) {
  const { box, options } = control;
  return (
    <div
      role="listbox"
      aria-label="Подсказки поля"
      style={{ minWidth: box.width, ...listPlace(box, area) }}
      className="absolute z-10 animate-appear overflow-y-auto rounded-card border border-border bg-card p-1 text-small text-foreground shadow-floating"
    >
      {options.map(({ value, label }, index) => (
        // biome-ignore lint/a11y/useFocusableInteractive: the field of the page keeps the keyboard
        <div
          // biome-ignore lint/suspicious/noArrayIndexKey: a site may name one value twice
          key={index}
          ref={index === active ? (row) => row?.scrollIntoView({ block: 'nearest' }) : undefined}
          role="option"
          aria-selected={index === active}
          onMouseDown={(event) => {
            event.preventDefault();
            onChoose(value);
          }}
          className={mergeClasses(
            'flex cursor-default gap-3 rounded-control px-2.5 py-1.5 hover:bg-muted',
            index === active && 'bg-muted',
          )}
        >
          {/* This is what will be written, whatever the site says beside it. */}
          <span dir="auto" className="max-w-full shrink-0 truncate">
            {value}
          </span>
          {label !== value && (
            <span dir="auto" className="ml-auto truncate text-muted-foreground">
              {label}
            </span>
          )}
        </div>
      ))}
    </div>
  );
}
