import type { ChatResult } from '../../../shared/chat-result.ts';
import type { SessionRef } from '../../../shared/engine-session.ts';
import { refusal, success } from '../../../shared/result.ts';
import { isBusyIn, statusRequest } from '../../engine/supervisor/busy-sessions.ts';
import type { OpencodeSupervisor } from '../../engine/supervisor/opencode-supervisor.ts';
import { type Clock, realClock } from '../../time/clock.ts';
import { type EngineRequests, sessionPath } from '../engine-requests.ts';

const STOP_ATTEMPTS = 20;
const STOP_CHECK_MS = 500;

/** A message from when somebody wants it sent until the engine has it, or never will. */
export interface OutgoingTurn {
  readonly sessionID: string;
  /** Raised once it must not go out any more. */
  readonly stopped: AbortSignal;
  /** A newer message of the chat takes its place as long as the task goes on. */
  giveWayDuring<Result>(task: () => Promise<Result>): Promise<Result>;
  /** To be called right before the engine gets it. */
  handOver(): void;
  /** Whether the engine may have it. */
  readonly isHandedOver: boolean;
  /** To be called by whoever has begun it, whatever came of it. */
  end(): void;
}

/** The turns of an account's chats: which chats are busy, for whom, and how they are stopped. */
export interface TurnsUnderWay {
  /** For a message of the person, which waits for nobody. */
  begin(sessionID: string): OutgoingTurn;
  /** For one that must not be in the person's way. Null while the chat is sending, stopping or being summed up. */
  beginIfFree(sessionID: string): OutgoingTurn | null;
  /**
   * Another window has taken up the words of the person's messages on their way: what is sent there takes the place of
   * those that the engine isn't being given yet.
   */
  wordsTakenUp(): void;
  /** The chat's newest message on its way. */
  latest(sessionID: string): OutgoingTurn | null;
  /** Has the chat summed up, which counts as a turn. */
  duringCompaction<Result>(sessionID: string, compact: () => Promise<Result>): Promise<Result>;

  /** Whether the engine is at work in the chat. */
  sessionStatus(session: SessionRef): Promise<ChatResult<'idle' | 'busy'>>;
  /** Whether nothing but this turn goes on in its chat, the engine's work included. */
  isStillFree(turn: OutgoingTurn, directory: string): Promise<ChatResult<boolean>>;
  /** Whether another chat needs the engine as it is. `told` is what the window said with its message. */
  isAnotherBusy(sessionID: string, told: boolean): boolean;
  /** In which chats a turn runs, as the window sees it now. */
  reportActiveTurns(sessionIDs: readonly string[]): void;

  /** Keeps the chat's messages from going out, and has the engine stop. */
  abort(session: SessionRef): Promise<ChatResult<null>>;
  /**
   * Stops what wasn't begun by the person until the engine rests, or until what there was to stop is gone. What the person
   * writes meanwhile goes out.
   */
  abortUntilIdle(session: SessionRef, isStillOurs?: () => boolean): Promise<ChatResult<null>>;
  /** Keeps the chat's messages from going out. */
  stopSending(sessionID: string): void;
  /** The account goes away: no message goes out any more, and what is under way is left to the next start. */
  stopOutgoing(): void;
  isClosing(): boolean;
}

interface TurnsUnderWayDeps {
  readonly engine: Pick<OpencodeSupervisor, 'isBusyBeside'>;
  readonly requests: EngineRequests;
  readonly clock?: Clock;
}

interface OwnTurn extends OutgoingTurn {
  readonly isOfPerson: boolean;
  givesWay: boolean;
  /** The window that it comes from is gone. */
  isLeft: boolean;
  isHandedOver: boolean;
  stop(): void;
}

export const stopRequest = (sessionID: string) =>
  ({ method: 'POST', path: `${sessionPath(sessionID)}/abort`, body: {} }) as const;

export function createTurnsUnderWay({ engine, requests, clock = realClock }: TurnsUnderWayDeps): TurnsUnderWay {
  /** In the order in which they began. */
  const outgoing = new Set<OwnTurn>();
  /** Those who wait for a chat to rest. The engine has got something newer since where one is overtaken. */
  const stops = new Set<{ readonly sessionID: string; isOvertaken: boolean }>();
  const compactions = new Set<{ readonly sessionID: string }>();
  /** Null until the window has told. */
  let shownActive: readonly string[] | null = null;
  let isClosing = false;

  const outgoingOf = (sessionID: string) => [...outgoing].filter((turn) => turn.sessionID === sessionID);

  const isTaken = (sessionID: string, by: OutgoingTurn | null = null) =>
    [...outgoing, ...compactions].some((other) => other.sessionID === sessionID && other !== by);

  const overtakeStops = (sessionID: string) => {
    for (const stop of stops) if (stop.sessionID === sessionID) stop.isOvertaken = true;
  };

  const start = (sessionID: string, isOfPerson: boolean): OutgoingTurn => {
    const stop = new AbortController();
    const turn: OwnTurn = {
      sessionID,
      isOfPerson,
      stopped: stop.signal,
      givesWay: false,
      isLeft: false,
      isHandedOver: false,
      stop: () => stop.abort(),
      async giveWayDuring(task) {
        turn.givesWay = true;
        try {
          return await task();
        } finally {
          turn.givesWay = false;
        }
      },
      handOver() {
        turn.isHandedOver = true;
        overtakeStops(sessionID);
      },
      end: () => void outgoing.delete(turn),
    };
    outgoing.add(turn);
    if (isClosing) turn.stop();
    return turn;
  };

  const sessionStatus: TurnsUnderWay['sessionStatus'] = async ({ sessionID, directory }) => {
    const reply = await requests.ask('to report session status', statusRequest(directory));
    return reply.ok ? success(isBusyIn(reply.value, sessionID) ? 'busy' : 'idle') : reply;
  };

  const stopEngine = async ({ sessionID, directory }: SessionRef): Promise<ChatResult<null>> => {
    const stop = stopRequest(sessionID);
    const answered = await requests.send({ ...stop, query: { directory } });
    if (answered.ok) return success(null);
    // Rules have appeared in the chat's folder: the agent at work there is stopped all the same.
    if (answered.cause === 'folder-rules') await requests.send(stop);
    return refusal(answered.reason);
  };

  const stopSending = (sessionID: string) => {
    for (const turn of outgoingOf(sessionID)) turn.stop();
  };

  const stopUntilIdle = async (session: SessionRef, isGone: () => boolean): Promise<ChatResult<null>> => {
    for (const turn of outgoingOf(session.sessionID)) if (!turn.isOfPerson) turn.stop();
    for (let attempt = 0; attempt < STOP_ATTEMPTS; attempt += 1) {
      const sent = await stopEngine(session);
      if (!sent.ok) return sent;
      await new Promise<void>((resolve) => clock.setTimeout(resolve, STOP_CHECK_MS));
      const status = await sessionStatus(session);
      if ((status.ok && status.value === 'idle') || isGone()) return success(null);
    }
    return refusal('The turn did not stop');
  };

  return {
    begin(sessionID) {
      for (const turn of outgoingOf(sessionID)) {
        if (turn.givesWay || (turn.isLeft && !turn.isHandedOver)) turn.stop();
      }
      return start(sessionID, true);
    },
    beginIfFree(sessionID) {
      const isStopping = [...stops].some((stop) => stop.sessionID === sessionID);
      return isStopping || isTaken(sessionID) ? null : start(sessionID, false);
    },
    wordsTakenUp() {
      for (const turn of outgoing) if (turn.isOfPerson) turn.isLeft = true;
    },
    latest: (sessionID) => outgoingOf(sessionID).at(-1) ?? null,
    async duringCompaction(sessionID, compact) {
      const compaction = { sessionID };
      compactions.add(compaction);
      overtakeStops(sessionID);
      try {
        return await compact();
      } finally {
        compactions.delete(compaction);
      }
    },

    sessionStatus,
    async isStillFree(turn, directory) {
      const { sessionID } = turn;
      const status = await sessionStatus({ sessionID, directory });
      // The person may have written while the engine was asked.
      return status.ok ? success(status.value === 'idle' && !isTaken(sessionID, turn)) : status;
    },
    isAnotherBusy(sessionID, told) {
      const isOther = (other: string) => other !== sessionID;
      // The engine tells of a turn only once it has begun it, and the window only of chats that are open there.
      const isBeingHandedOver = [...outgoing].some((turn) => turn.isHandedOver && isOther(turn.sessionID));
      return isBeingHandedOver || engine.isBusyBeside(sessionID) || (shownActive?.some(isOther) ?? told);
    },
    reportActiveTurns(sessionIDs) {
      shownActive = sessionIDs;
    },

    async abort(session) {
      stopSending(session.sessionID);
      return stopEngine(session);
    },
    async abortUntilIdle(session, isStillOurs = () => true) {
      if (!isStillOurs()) return success(null);
      const stop = { sessionID: session.sessionID, isOvertaken: false };
      stops.add(stop);
      try {
        return await stopUntilIdle(session, () => stop.isOvertaken || !isStillOurs());
      } finally {
        stops.delete(stop);
      }
    },
    stopSending,
    stopOutgoing() {
      isClosing = true;
      for (const turn of outgoing) turn.stop();
    },
    isClosing: () => isClosing,
  };
}
