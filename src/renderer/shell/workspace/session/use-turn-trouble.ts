/*
 * Keeps, as React state, what engine events last told of trouble in the given chat.
 */
import { useEffect, useState } from 'react';
import { engineEventHub } from '../../../turn/following/engine-event-hub.ts';
import { readTurnTrouble, type TurnTrouble } from '../../../turn/following/turn-trouble.ts';

/** What keeps the answer of a chat from going on, if anything. */
export function useTurnTrouble(sessionID: string | null): TurnTrouble | null {
  const [trouble, setTrouble] = useState<TurnTrouble | null>(null);
  useEffect(
    () =>
      engineEventHub().subscribe((event) => {
        const told = readTurnTrouble(event, Date.now());
        // The hub's events aren't sorted by chat, so one about another chat, or one that
        // readTurnTrouble makes nothing of, leaves the state untouched.
        if (told && told.sessionID === sessionID) setTrouble(told.trouble);
      }),
    [sessionID],
  );
  return trouble;
}
