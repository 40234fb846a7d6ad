/*
 * Listens on the nearest ancestor marked data-chat-column, not on its own small element, and draws
 * a cover while files are over it. `over` is null when there is no cover, and otherwise holds the
 * composer's refusal, if any. A drop removes the cover and goes to attachFiles.
 */
import { useEffect, useRef, useState } from 'react';
import { focusComposer } from '../../kit/focus-composer.ts';
import { useThreadRuntime } from '../../thread-runtime/use-thread.ts';
import { attachFiles, filesOf } from './attach-files.ts';

/** Lets files be dropped anywhere over the chat, and covers the composer to show that they land there. */
export function FileDrop() {
  const { composer } = useThreadRuntime();
  const sign = useRef<HTMLDivElement>(null);
  const [over, setOver] = useState<{ readonly refused: string | null } | null>(null);

  useEffect(() => {
    const place = sign.current?.closest<HTMLElement>('[data-chat-column]');
    if (!place) return;
    const end = new AbortController();
    const whenFiles = (type: 'dragover' | 'drop', act: (files: DataTransfer) => void) =>
      place.addEventListener(
        type,
        (drag) => {
          if (!drag.dataTransfer?.types.includes('Files')) return;
          // A browser sends no drop unless dragover was prevented, and would open a dropped file
          // itself. Dragged text has returned above and keeps its usual behaviour.
          drag.preventDefault();
          act(drag.dataTransfer);
        },
        { signal: end.signal },
      );
    whenFiles('dragover', (files) => {
      files.dropEffect = 'copy';
      // dragover repeats for as long as the files hover. Keeping the first object asks for the
      // refusal only when the cover appears, and gives React nothing new to draw.
      setOver((before) => before ?? { refused: composer.refusal() });
    });
    whenFiles('drop', (dropped) => {
      setOver(null);
      attachFiles(composer, filesOf(dropped));
      focusComposer();
    });
    place.addEventListener(
      'dragleave',
      ({ relatedTarget }) => {
        // dragleave also bubbles up when the pointer passes between elements inside the column.
        // Only a target outside it, or none, removes the cover.
        if (!(relatedTarget instanceof Node && place.contains(relatedTarget))) setOver(null);
      },
      { signal: end.signal },
    );
    return () => end.abort();
  }, [composer]);

  return (
    <div ref={sign} className="pointer-events-none absolute -inset-px z-10 empty:hidden">
      {over && (
        <p
          role="status"
          className="flex size-full animate-appear items-center justify-center rounded-box border-2 border-dashed border-primary bg-card px-4 text-center font-medium text-balance"
        >
          {over.refused ?? 'Отпустите, и файлы прикрепятся к сообщению'}
        </p>
      )}
    </div>
  );
}
