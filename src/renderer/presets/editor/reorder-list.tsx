import ChevronDown from 'lucide-react/icons/chevron-down';
import ChevronUp from 'lucide-react/icons/chevron-up';
import GripVertical from 'lucide-react/icons/grip-vertical';
import { type DragEvent, type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { Button } from '../../kit/button.tsx';
import { mergeClasses } from '../../kit/merge-classes.ts';
import { Hint } from '../../kit/tooltip.tsx';
import { useKeptFocus } from '../../kit/use-kept-focus.ts';

interface ReorderListProps<Item> {
  readonly items: readonly Item[];
  readonly label: string;
  readonly itemLabel: (item: Item, index: number) => string;
  readonly itemKey?: (item: Item, index: number) => string;
  /** Asks for the item at the first place to stand at the second. */
  readonly onMove: (from: number, to: number) => void;
  readonly renderItem: (item: Item, index: number) => ReactNode;
  readonly disabled?: boolean;
  /** Its rows are: the buttons stand one above the other. */
  readonly tall?: boolean;
  /** What stands under the rows, such as the button that adds one. */
  readonly children?: ReactNode;
}

/** Rows by their places. */
interface Marks {
  /** Its grip is held. */
  readonly armed: number | null;
  readonly dragged: number | null;
  readonly target: number | null;
}

const AT_REST: Marks = { armed: null, dragged: null, target: null };

/** Where the focus goes when the row that had it is removed. */
const STAYING = ':scope > ul > li:last-child button, :scope > button, :scope > div select';

/** Rows that are put in order by dragging them or by buttons. A list within a row moves its own rows only. */
export function ReorderList<Item>({
  items,
  label,
  itemLabel,
  itemKey = (_, index) => String(index),
  onMove,
  renderItem,
  disabled = false,
  tall = false,
  children,
}: ReorderListProps<Item>) {
  const [{ armed, dragged, target }, setMarks] = useState(AT_REST);
  const area = useRef<HTMLDivElement>(null);
  const list = useRef<HTMLUListElement>(null);
  useKeptFocus(area, STAYING);

  const isArmed = armed !== null;
  const isDragging = dragged !== null;
  useEffect(() => {
    if (!isArmed || isDragging) return;
    const end = new AbortController();
    for (const name of ['pointerup', 'pointercancel']) addEventListener(name, () => setMarks(AT_REST), end);
    return () => end.abort();
  }, [isArmed, isDragging]);

  // Whoever moves a row by its button goes on with the same row.
  const pressed = useRef<{ readonly row: number; readonly button: number } | null>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the row has moved as soon as there are other items
  useLayoutEffect(() => {
    if (pressed.current === null) return;
    const { row, button } = pressed.current;
    pressed.current = null;
    const moved = list.current?.children[row]?.lastElementChild?.children[button];
    if (moved instanceof HTMLElement) moved.focus();
  }, [items]);
  const step = (from: number, by: 1 | -1) => {
    pressed.current = { row: from + by, button: by < 0 ? 0 : 1 };
    onMove(from, from + by);
  };

  const startDrag = (event: DragEvent, index: number) => {
    if (isDragging) return;
    if (armed !== index || disabled) {
      event.preventDefault();
      return;
    }
    event.stopPropagation();
    // It also keeps text fields that the row is let go over from taking its name.
    event.dataTransfer.effectAllowed = 'move';
    event.dataTransfer.setData('text/plain', itemLabel(items[index]!, index));
    setMarks({ armed, dragged: index, target: null });
  };
  /** Drags of other lists go on to these. */
  const claimed = (event: DragEvent) => {
    if (!isDragging) return false;
    event.preventDefault();
    event.stopPropagation();
    return true;
  };
  const passOver = (event: DragEvent, index: number) => {
    if (!claimed(event)) return;
    event.dataTransfer.dropEffect = 'move';
    if (target !== index) setMarks({ armed, dragged, target: index });
  };
  const drop = (event: DragEvent, index: number) => {
    if (!claimed(event) || dragged === null) return;
    setMarks(AT_REST);
    if (dragged !== index) onMove(dragged, index);
  };

  return (
    <div ref={area} className="flex flex-col items-start gap-2">
      <ul ref={list} aria-label={label} className="flex w-full flex-col gap-2 empty:hidden">
        {items.map((item, index) => {
          const name = itemLabel(item, index);
          return (
            <li
              key={itemKey(item, index)}
              draggable={armed === index && !disabled}
              onDragStart={(event) => startDrag(event, index)}
              onDragEnter={(event) => passOver(event, index)}
              onDragOver={(event) => passOver(event, index)}
              onDrop={(event) => drop(event, index)}
              onDragEnd={() => setMarks(AT_REST)}
              className={mergeClasses(
                'flex items-start gap-1.5 rounded-control border border-border bg-card px-1.5 py-1',
                dragged === index && 'opacity-50',
                target === index && dragged !== index && 'border-primary',
              )}
            >
              <Hint text="Перетащите, чтобы переставить">
                <span
                  aria-hidden="true"
                  onPointerDown={() => !disabled && setMarks({ ...AT_REST, armed: index })}
                  className={mergeClasses(
                    'flex h-10 shrink-0 cursor-grab items-center text-muted-foreground',
                    disabled && 'cursor-default opacity-50',
                  )}
                >
                  <GripVertical size={16} />
                </span>
              </Hint>
              <div className="min-w-0 flex-1">{renderItem(item, index)}</div>
              <div className={`my-1 flex shrink-0 text-muted-foreground ${tall ? 'flex-col' : ''}`}>
                <Button
                  size="icon"
                  aria-label={`Выше: ${name}`}
                  off={disabled || index === 0}
                  onClick={() => step(index, -1)}
                >
                  <ChevronUp aria-hidden="true" size={16} />
                </Button>
                <Button
                  size="icon"
                  aria-label={`Ниже: ${name}`}
                  off={disabled || index === items.length - 1}
                  onClick={() => step(index, 1)}
                >
                  <ChevronDown aria-hidden="true" size={16} />
                </Button>
              </div>
            </li>
          );
        })}
      </ul>
      {children}
    </div>
  );
}
