import { type RefObject, useLayoutEffect, useRef } from 'react';
import { useThread } from '../../thread-runtime/use-thread.ts';
import { type FollowedEnd, followEnd } from './follow-end.ts';

/** Opens a conversation at its end, which is followed from there on, and goes back to it with each new question. */
export function useFollowedEnd(feed: RefObject<HTMLElement | null>): void {
  const end = useRef<FollowedEnd>(null);
  useLayoutEffect(() => {
    if (!feed.current) return;
    const followed = followEnd(feed.current);
    end.current = followed;
    return followed.dispose;
  }, [feed]);

  const running = useThread((state) => state.running);
  const question = useThread(({ messages }) => messages.findLast(({ role }) => role === 'user')?.id);
  const known = useRef(question);
  useLayoutEffect(() => {
    // An answer that only goes on, since the chat was opened in the middle of it, takes nobody away from where they read.
    if (!running || question === known.current) return;
    known.current = question;
    end.current?.goToEnd();
  }, [running, question]);
}
