/*
 * Turns a bordered area into a target for dragged files that can also be clicked. While files are
 * held over it, a flag changes its border and words; a drop clears the flag and hands the files
 * read from it to the parent.
 */
import { type DragEvent, type ReactNode, useState } from 'react';
import { mergeClasses } from '../../kit/merge-classes.ts';
import { type ChosenFile, filesFromDrop } from '../bundles/chosen-files.ts';

interface DropZoneProps {
  /** What is said while files are held over it. */
  readonly invitation: string;
  readonly onFiles: (files: readonly ChosenFile[]) => void;
  readonly onClick: () => void;
  readonly children: ReactNode;
}

export function DropZone({ invitation, onFiles, onClick, children }: DropZoneProps) {
  const [isOver, setOver] = useState(false);
  const holdOver = (event: DragEvent) => {
    // Dragged text or links are left alone: without `preventDefault` the browser permits no drop
    // here.
    if (!event.dataTransfer.types.includes('Files')) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = 'copy';
    setOver(true);
  };
  const leave = ({ currentTarget, relatedTarget }: DragEvent) => {
    // Moving onto a child fires this event too, with that child as `relatedTarget`, so the
    // highlight stays. Outside the window `relatedTarget` is null and it ends.
    if (!(relatedTarget instanceof Node && currentTarget.contains(relatedTarget))) setOver(false);
  };
  const drop = async (event: DragEvent) => {
    event.preventDefault();
    setOver(false);
    // `filesFromDrop` must be called before any `await`, as the browser empties `dataTransfer`
    // once the event is over.
    onFiles(await filesFromDrop(event.dataTransfer));
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keyboard has the buttons within
    // biome-ignore lint/a11y/useKeyWithClickEvents: as above
    <div
      onClick={onClick}
      onDragOver={holdOver}
      onDragLeave={leave}
      onDrop={drop}
      className={mergeClasses(
        'flex cursor-pointer flex-col items-center gap-1 rounded-card border border-dashed border-field-border px-4 py-7 text-center transition-colors hover:bg-muted/50',
        isOver && 'border-primary bg-muted',
      )}
    >
      <p className="font-medium">{isOver ? `Отпустите — ${invitation}` : 'Перетащите сюда файлы навыка'}</p>
      {children}
    </div>
  );
}
