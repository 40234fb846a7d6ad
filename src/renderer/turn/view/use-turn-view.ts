import { useMemo, useRef } from 'react';
import { createRecentMap } from '../../../shared/recent-map.ts';
import type { ConnectorView } from '../../connectors/connector-list.ts';
import type { TurnTrouble } from '../../engine/turn-trouble.ts';
import type { MessageStatus } from '../../thread-runtime/thread-message.ts';
import { useMessage, useMessageName } from '../../thread-runtime/use-thread.ts';
import { messageFinishedAt, messageSentAt } from '../messages/message-stamps.ts';
import { isThinkingVerb, thinkingElapsed, useThinkingWake } from '../status/thinking-verb.ts';
import type { BrowserHandover } from '../steps/browser-step.ts';
import { type FeedMemory, feedMemory, type PlacedItem, placeFeed } from './place-feed.ts';
import { type TurnView, turnView } from './turn-view.ts';

/** What is known of a running answer besides the answer itself. */
export interface LiveTurn {
  /** The engine can't reach the model. */
  readonly trouble: TurnTrouble | null;
  /** The person is being asked, about a call or for an answer. */
  readonly decisionPending: boolean;
  readonly decisionCall: string | null;
  readonly browserHandover: BrowserHandover;
}

export const NOTHING_LIVE: LiveTurn = {
  trouble: null,
  decisionPending: false,
  decisionCall: null,
  browserHandover: null,
};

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
  const { content, status, metadata, createdAt } = useMessage((message) => message);
  const name = useMessageName();
  const memory = useFeedMemory(name);
  const stoppedAt = useStopMoment(name, status);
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
    browserHandover: live.browserHandover,
    pinned: memory.pinned,
    finished: finishedAt !== null,
    seed: String(startedAt),
    elapsedMs: running ? thinkingElapsed(startedAt, Date.now()) : 0,
  });
  useThinkingWake(startedAt, running && isThinkingVerb(view.status.label));
  return { view, placed: placeFeed(view.feed, memory), startedAt };
}

/** They outlive the view: a chat that is opened again keeps the order of its steps. */
const memories = createRecentMap<string, FeedMemory>();

function useFeedMemory(messageName: string): FeedMemory {
  // The map forgets the oldest; an answer on the screen keeps its memory all the same.
  const memory = useMemo(() => memories.get(messageName) ?? feedMemory(), [messageName]);
  memories.set(messageName, memory);
  return memory;
}

/** When answers were seen to stop, by their names: the engine doesn't tell it of all of them. */
const stopMoments = createRecentMap<string, number>();

/** Null for an answer that had stopped before it was drawn. */
function useStopMoment(messageName: string, status: MessageStatus | undefined): number | null {
  const seenRunning = useRef(false);
  if (status?.type === 'running') seenRunning.current = true;
  const stopped = status?.type === 'incomplete' && status.reason === 'cancelled';
  if (stopped && seenRunning.current && stopMoments.get(messageName) === undefined)
    stopMoments.set(messageName, Date.now());
  return stopMoments.get(messageName) ?? null;
}
