/*
 * Shows how long ago the current message was sent, working out the moment with messageSentAt from
 * its metadata and creation time.
 */
import { useMessage } from '../../thread-runtime/use-thread.ts';
import { useRelativeTime } from '../../wording/use-relative-time.ts';
import { messageSentAt } from '../messages/message-stamps.ts';

export function MessageTime() {
  const sentAt = useMessage(({ metadata, createdAt }) => messageSentAt(metadata?.custom, createdAt));
  return <time className="px-2 text-caption text-muted-foreground select-none">{useRelativeTime(sentAt)}</time>;
}
