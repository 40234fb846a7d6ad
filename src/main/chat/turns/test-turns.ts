import type { ChatResult } from '../../../shared/chat-result.ts';
import { success } from '../../../shared/result.ts';
import { leapingClock } from '../../time/test-clock.ts';
import { createTurnsUnderWay } from './turns-under-way.ts';

/** Turns in chats whose engine takes every stop, and tells this of which of them are busy. */
export function createTestTurns(statuses: () => ChatResult<unknown> = () => success({})) {
  return createTurnsUnderWay({
    engine: { isBusyBeside: () => false },
    requests: { ask: async () => statuses(), send: async () => success({ status: 200, body: true }) },
    clock: leapingClock(),
  });
}
