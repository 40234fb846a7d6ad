/*
 * Works out the next live state from the present one and an action, without altering the present
 * one. Engine events go on to `reduceEvent`, and the other actions are handled here. Requests
 * belong to sessions, which `rootOf` maps to their chats, while the other actions name the chat
 * directly. Getting the same object back means that nothing changed.
 */
import type { RelayedEvent } from '../../../shared/engine-event.ts';
import { changeThread, dropThread, touch, withFewerRequests } from './live-changes.ts';
import { AT_REST, isAtWork, type LiveState, type RootOf, threadOf } from './live-state.ts';
import { reduceEvent } from './reduce-event.ts';

export type LiveAction =
  | { readonly type: 'event'; readonly event: RelayedEvent; readonly at: number }
  | { readonly type: 'open'; readonly threadID: string | null }
  | { readonly type: 'mark-unread'; readonly threadID: string; readonly unread: boolean }
  /** The person has seen what the chat did. */
  | { readonly type: 'ack'; readonly threadID: string; readonly at: number }
  | { readonly type: 'permissions'; readonly queue: LiveState['permissions']; readonly at: number }
  | { readonly type: 'questions'; readonly queue: LiveState['questions']; readonly at: number }
  /** The chat is gone. */
  | { readonly type: 'forget'; readonly threadID: string }
  | { readonly type: 'engine-down' };

/** The state itself where nothing changes. */
export function reduceLive(state: LiveState, action: LiveAction, rootOf: RootOf): LiveState {
  switch (action.type) {
    case 'event':
      return reduceEvent(state, action.event, { at: action.at, rootOf });
    case 'open':
      return openThread(state, action.threadID);
    case 'mark-unread':
      return markUnread(state, action.threadID, action.unread);
    case 'ack':
      // Nothing has to be reset later: with `ackedAt` 100, activity at 150 makes the chat count as
      // not seen again.
      return changeThread(state, action.threadID, { ackedAt: action.at });
    case 'permissions': {
      const { queue: permissions, at } = action;
      if (permissions === state.permissions) return state;
      // Only requests with a new id count as activity. One that leaves the queue changes the queue
      // but not the chat's time.
      return touch({ ...state, permissions }, newcomers(state.permissions, permissions), { at, rootOf });
    }
    case 'questions': {
      const { queue, at } = action;
      if (queue === state.questions) return state;
      // A request without questions would keep the chat waiting for an answer that nobody can
      // give.
      const questions = queue.filter((request) => request.questions.length > 0);
      return touch({ ...state, questions }, newcomers(state.questions, questions), { at, rootOf });
    }
    case 'forget': {
      // Asks for the root, so that requests of the chat's subtasks go with it.
      const isElsewhere = ({ sessionID }: { readonly sessionID: string }) => rootOf(sessionID) !== action.threadID;
      const permissions = state.permissions.filter(isElsewhere);
      const questions = state.questions.filter(isElsewhere);
      return dropThread(withFewerRequests(state, { permissions, questions }), action.threadID);
    }
    case 'engine-down':
      return stopAll(state);
  }
}

function openThread(state: LiveState, threadID: string | null): LiveState {
  if (state.openThread === threadID) return state;
  const opened = { ...state, openThread: threadID };
  // Opening a chat counts as seeing it. `markUnread` gets the new state, so the opened chat is
  // kept even when there was no mark to clear.
  return threadID === null ? opened : markUnread(opened, threadID, false);
}

/**
 * The comparison also keeps a chat without an entry from getting one just to be marked as read.
 */
function markUnread(state: LiveState, threadID: string, unread: boolean): LiveState {
  return threadOf(state, threadID).localUnread === unread
    ? state
    : changeThread(state, threadID, { localUnread: unread });
}

/**
 * Compared by id, not by object: with a and b before and b and c now, only c is new.
 */
function newcomers<Request extends { readonly id: string }>(before: readonly Request[], queue: readonly Request[]) {
  return queue.filter(({ id }) => !before.some((known) => known.id === id));
}

/** No turn survives the engine, and nobody waits for an answer any more: after a restart it asks again. */
function stopAll(state: LiveState): LiveState {
  // Chats at rest keep their objects, and those at work lose only their calls and sessions: an
  // error or an unread mark stays.
  const atWork = Object.entries(state.threads).filter(([, thread]) => isAtWork(thread));
  const stopped = atWork.reduce((rest, [root]) => changeThread(rest, root, AT_REST), state);
  // An empty list is shorter than any that has entries, so this drops all requests, or returns
  // `stopped` itself if there were none.
  return withFewerRequests(stopped, { permissions: [], questions: [] });
}
