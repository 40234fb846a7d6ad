import { createPortal } from 'react-dom';
import type { ViewBox, WebControl } from '../../../platform/messages/web-view.ts';
import { layerPlace } from '../../kit/layer-place.ts';
import { mergeClasses } from '../../kit/merge-classes.ts';

interface SuggestionListProps {
  readonly control: Extract<WebControl, { type: 'suggestions' }>;
  /** On the screen, where the field lies. */
  readonly field: ViewBox;
  readonly active: number;
  readonly onChoose: (value: string) => void;
}

const GAP_PX = 2;
const HIGHEST_PX = 240;

/** What may be written into a field of the page, which keeps the keyboard. */
export function SuggestionList({ control, field, active, onChoose }: SuggestionListProps) {
  const below = innerHeight - field.y - field.height;
  const place =
    below < HIGHEST_PX && field.y > below
      ? { bottom: innerHeight - field.y + GAP_PX }
      : { top: field.y + field.height + GAP_PX };
  return createPortal(
    <div
      role="listbox"
      aria-label="Подсказки поля"
      style={{ left: field.x, minWidth: field.width, maxHeight: HIGHEST_PX, ...place }}
      className="fixed z-50 animate-appear overflow-y-auto rounded-card border border-border bg-card p-1 text-small text-foreground shadow-floating"
    >
      {control.options.map(({ value, label }, index) => (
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
          {value}
          {label !== value && <span className="ml-auto text-muted-foreground">{label}</span>}
        </div>
      ))}
    </div>,
    layerPlace() ?? document.body,
  );
}
