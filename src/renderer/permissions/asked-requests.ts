import type { SessionKinship } from '../../shared/session-kinship.ts';
import type { LiveStore } from '../live/live-store.ts';
import { createObservable, type Observable, useSelected } from '../state/observable.ts';
import { sameItems } from '../state/unchanged.ts';
import type { PermissionRequest } from './permission-request.ts';
import type { QuestionRequest } from './question-request.ts';

export type Kinship = Pick<SessionKinship, 'rootOf'>;

export type AgentRequest = PermissionRequest | QuestionRequest;

/** It is parked until somebody can judge it. Then a rule answers it, or it waits for the person. */
type RequestState = 'parked' | 'waiting' | 'answering' | 'answered';

const NEXT: Readonly<Record<RequestState, readonly RequestState[]>> = {
  parked: ['waiting', 'answering', 'answered'],
  waiting: ['answering', 'answered'],
  // An answer that doesn't arrive leaves the request as it was.
  answering: ['parked', 'waiting', 'answered'],
  answered: [],
};

export interface AskedRequest<Request extends AgentRequest = AgentRequest> {
  readonly request: Request;
  readonly state: Exclude<RequestState, 'answered'>;
  /** The person sees it, also while their answer is on its way. */
  readonly isShown: boolean;
  /** The chat that it belongs to: a subtask's requests are its chat's. */
  readonly chatID: string;
}

interface Shown {
  /** Whoever came first is answered first. */
  readonly shown: readonly AskedRequest[];
}

/** What the agent has asked since its engine started, and how far each request has come. */
export interface AskedRequests extends Observable<Shown> {
  /** Takes in what may have been told before. False for what is seen to already. */
  take(request: AgentRequest): boolean;
  /** False when the request can't come to that state: it is given one answer at a time, and none once it has one. */
  move(id: string, to: RequestState, judged?: AgentRequest): boolean;
  /** Null for a request that nobody here has heard of, or that has ended. */
  stateOf(id: string): RequestState | null;
  unanswered(): readonly AskedRequest[];
  /** These requests have ended without an answer. */
  end(isOver: (request: AgentRequest) => boolean): void;
  /** The engine is gone with all that it has asked. */
  clear(): void;
  /** Keeps each request with its chat until the returned function is called. */
  follow(): () => void;
}

/** Lets the live store know which chats wait for the person. */
export function createAskedRequests(live: Pick<LiveStore, 'state' | 'subscribe' | 'dispatch'>): AskedRequests {
  const asked = createObservable<Shown>({ shown: [] });
  /** Of an answered request nothing is kept but its id. */
  const known = new Map<string, AskedRequest | { readonly state: 'answered' }>();
  let kinshipRevision = -1;

  const unanswered = () => [...known.values()].filter((one) => one.state !== 'answered');
  const chatOf = ({ sessionID }: AgentRequest) => live.state.kinship.rootOf(sessionID);

  function move(id: string, to: RequestState, judged?: AgentRequest): boolean {
    const before = known.get(id);
    if (before && !NEXT[before.state].includes(to)) return false;
    const open = before?.state === 'answered' ? undefined : before;
    const request = judged ?? open?.request;
    if (to === 'answered') {
      known.set(id, { state: to });
    } else if (request) {
      const isShown = to === 'waiting' || (to === 'answering' && open?.isShown === true);
      // What comes before the person later doesn't push aside what they see.
      if (isShown && !open?.isShown) known.delete(id);
      known.set(id, { request, state: to, isShown, chatID: chatOf(request) });
    } else {
      return false;
    }
    publish();
    return true;
  }

  function publish(): void {
    const shown = unanswered().filter(({ isShown }) => isShown);
    if (sameItems(shown, asked.state.shown)) return;
    asked.set({ shown });
    const waits = shown.map(({ chatID, request }) => ({
      ...{ id: request.id, threadID: chatID },
      permissionKind: isQuestion(request) ? null : request.kind,
    }));
    live.dispatch({ type: 'waits', waits, at: Date.now() });
  }

  function regroup(): void {
    if (live.state.kinshipRevision === kinshipRevision) return;
    kinshipRevision = live.state.kinshipRevision;
    for (const one of unanswered()) {
      const chatID = chatOf(one.request);
      if (chatID !== one.chatID) known.set(one.request.id, { ...one, chatID });
    }
    publish();
  }

  return Object.assign(asked, {
    ...{ move, unanswered },
    take(request: AgentRequest) {
      if (!known.has(request.id)) move(request.id, 'parked', request);
      return known.get(request.id)?.state === 'parked';
    },
    stateOf: (id: string) => known.get(id)?.state ?? null,
    end(isOver: (request: AgentRequest) => boolean) {
      for (const { request } of unanswered()) if (isOver(request)) known.delete(request.id);
      publish();
    },
    clear() {
      known.clear();
      publish();
    },
    follow() {
      regroup();
      return live.subscribe(regroup);
    },
  });
}

export const isQuestion = (request: AgentRequest): request is QuestionRequest => 'questions' in request;

const asksQuestion = (asked: AskedRequest): asked is AskedRequest<QuestionRequest> => isQuestion(asked.request);
export const asksPermission = (asked: AskedRequest): asked is AskedRequest<PermissionRequest> => !asksQuestion(asked);

/** What the chat shows of each kind: the oldest. */
export function pendingIn({ shown }: Shown, chatID: string | null) {
  const here = shown.filter((asked) => asked.chatID === chatID);
  return { permission: here.find(asksPermission) ?? null, question: here.find(asksQuestion) ?? null };
}

/** What the agent waits for in this chat: a permission first, then the answer to a question. */
export function usePendingDecision(list: AskedRequests, chatID: string | null): AgentRequest | null {
  return useSelected(list, (state) => {
    const { permission, question } = pendingIn(state, chatID);
    return (permission ?? question)?.request ?? null;
  });
}
