import { useEffect, useState } from 'react';
import { bridge } from '../../page-bridge.ts';

/**
 * What the main process knows of a chat's context, read again whenever it reports a change there. Null without a chat and
 * until it is known; what can't be read stays as it was.
 */
export function useContextReport<Report>(
  threadId: string | null,
  read: (threadId: string) => Promise<Report>,
): Report | null {
  const [known, setKnown] = useState<{ readonly threadId: string; readonly report: Report } | null>(null);
  useEffect(() => {
    if (threadId === null) return;
    let asked = 0;
    let answered = 0;
    const update = async () => {
      asked += 1;
      const request = asked;
      const report = await read(threadId);
      if (request < answered) return;
      answered = request;
      setKnown({ threadId, report });
    };
    // The next report tells again.
    const reread = () => void update().catch(() => {});
    reread();
    const stop = bridge().chat.onContextBreakdownChanged((changed) => {
      if (changed === threadId) reread();
    });
    return () => {
      answered = Number.POSITIVE_INFINITY;
      stop();
    };
  }, [threadId, read]);
  return known !== null && known.threadId === threadId ? known.report : null;
}
