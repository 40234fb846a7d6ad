/*
 * Makes an element take a dragged chat. Hovering and dropping go through the same check, so the
 * highlight shows just for a chat that `moveInto` has a move for.
 */
import { useQueryClient } from '@tanstack/react-query';
import { type DragEvent, useState } from 'react';
import { moveInto, moveThreadInto } from '../edits/thread-moves.ts';
import { draggedThread, endThreadDrag, THREAD_DRAG_TYPE } from '../list/thread-drag.ts';

/** Lets chats be dropped on an element, which brings them into the section. */
export function useDropTarget(section: string) {
  const cache = useQueryClient();
  const [isOver, setOver] = useState(false);

  const accepted = ({ dataTransfer }: DragEvent) => {
    const thread = draggedThread();
    return thread && dataTransfer.types.includes(THREAD_DRAG_TYPE) && moveInto(thread, section) ? thread : null;
  };
  const handlers = {
    onDragOver(event: DragEvent) {
      if (!accepted(event)) return;
      // The browser refuses a drop unless dragover is cancelled.
      event.preventDefault();
      event.dataTransfer.dropEffect = 'move';
      setOver(true);
    },
    onDragLeave({ currentTarget, relatedTarget }: DragEvent) {
      // Dragleave also fires when the pointer passes onto a child; without this check the
      // highlight would flicker.
      if (!(relatedTarget instanceof Node && currentTarget.contains(relatedTarget))) setOver(false);
    },
    onDrop(event: DragEvent) {
      setOver(false);
      // Checked before `endThreadDrag`, because the check reads the chat being dragged.
      const thread = accepted(event);
      if (!thread) return;
      event.preventDefault();
      endThreadDrag();
      moveThreadInto(cache, thread, section);
    },
  };
  return { isOver, handlers };
}
