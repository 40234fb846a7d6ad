import { type RefObject, useLayoutEffect } from 'react';
import type { Attachment } from '../thread-runtime/attachment.ts';
import type { ThreadRuntime } from '../thread-runtime/thread-runtime.ts';

/** Puts a finished attachment beside what the person writes in the open chat; null while that takes none. */
export type ComposerSink = RefObject<((chip: Attachment) => void) | null>;

/** The chat of this view takes what others put into the sink. */
export function useComposerSink(sink: ComposerSink, { composer }: ThreadRuntime, enabled: boolean): void {
  useLayoutEffect(() => {
    if (!enabled) return;
    const add = (chip: Attachment) => void composer.add(chip).catch(console.error);
    sink.current = add;
    return () => {
      // A newer view may have taken it over.
      if (sink.current === add) sink.current = null;
    };
  }, [sink, composer, enabled]);
}
