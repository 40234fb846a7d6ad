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

  // An answer that only goes on, since the chat was opened in the middle of it, brings nobody away from where they read.
  const asked = useThread(({ messages, running }) => (running ? messages.findLast(isQuestion)?.id : undefined));
  const lastAsked = useRef(useThread(({ messages }) => messages.findLast(isQuestion)?.id));
  useLayoutEffect(() => {
    if (asked === undefined || asked === lastAsked.current) return;
    lastAsked.current = asked;
    end.current?.goToEnd();
  }, [asked]);
}

const isQuestion = ({ role }: { readonly role: string }) => role === 'user';
