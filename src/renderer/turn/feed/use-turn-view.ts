import { useMemo } from 'react';
import type { ConnectorView } from '../../connectors/connector-view.ts';
import { createRecentMap } from '../../state/recent-map.ts';
import { useMessage } from '../../thread-runtime/use-thread.ts';
import { messageFinishedAt, messageSentAt } from '../messages/message-times.ts';
import { thinkingElapsed, useThinkingWake } from '../status/use-thinking-wake.ts';
import { type FeedMemory, feedMemory, type PlacedItem, placeFeed } from '../view/place-feed.ts';
import { isThinkingVerb } from '../view/thinking-verb.ts';
import { type TurnView, turnView } from '../view/turn-view.ts';
import type { LiveTurn } from './live-turn.ts';
import { useStopMoment } from './use-stop-moment.ts';

/** They outlive the view: a chat that is opened again keeps the order of its steps. */
const memories = createRecentMap<string, FeedMemory>();

export interface TurnContext {
  readonly connectors: readonly ConnectorView[];
  /** Titles of the thread's Office documents by their ids. */
  readonly documents: ReadonlyMap<string, string>;
  readonly live: LiveTurn;
}

interface DrawnTurn {
  readonly view: TurnView;
  readonly placed: readonly PlacedItem[];
  readonly startedAt: number;
}

/** The current answer as it is drawn. */
export function useTurnView({ connectors, documents, live }: TurnContext): DrawnTurn {
  const { id, content, status, metadata, createdAt } = useMessage((message) => message);
  const memory = useFeedMemory(id);
  const stoppedAt = useStopMoment(id, status);
  const running = status?.type === 'running';
  const startedAt = messageSentAt(metadata?.custom, createdAt);
  const finishedAt = messageFinishedAt(metadata?.custom);
  const end = finishedAt ?? stoppedAt;
  const view = turnView({
    parts: content,
    status,
    durationMs: end === null ? null : Math.max(0, end - startedAt),
    connectors,
    documents,
    awaitingDecision: live.decisionPending,
    decisionCall: live.decisionCall,
    pinned: memory.pinned,
    finished: finishedAt !== null,
    seed: String(startedAt),
    elapsedMs: running ? thinkingElapsed(startedAt, Date.now()) : 0,
  });
  useThinkingWake(startedAt, running && isThinkingVerb(view.status.label));
  return { view, placed: placeFeed(view.feed, memory), startedAt };
}

function useFeedMemory(messageId: string): FeedMemory {
  // What is on the screen keeps its own, however many answers are drawn at once.
  const memory = useMemo(() => memories.get(messageId) ?? feedMemory(), [messageId]);
  memories.set(messageId, memory);
  return memory;
}
