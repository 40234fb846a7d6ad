import type { ThreadTable } from '../../../contract/file-preparation.ts';
import { type Clock, pause } from '../../time/clock.ts';
import type { OutgoingTurn } from '../chat-state.ts';
import type { KnownTables } from './fold-tables.ts';
import type { TableChoicesStore } from './table-choices-store.ts';
import { PARTS_CHOSEN, PARTS_CHOSEN_BEFORE, refusalWords } from './table-wording.ts';

const LOOK_AGAIN_MS = 5000;

interface ChoiceDeps {
  readonly choices: TableChoicesStore;
  readonly clock: Clock;
}

interface WaitingMessage {
  readonly sessionID: string;
  readonly turn: OutgoingTurn;
  /** Null when the server doesn't answer now. */
  lookAgain(signal: AbortSignal): Promise<KnownTables | null>;
}

/**
 * Holds a message back while a table of it is refused: until the person chooses its parts, the server has put it together
 * after all, or the turn is stopped. Gives the tables to go on with, and what the model is told of the choice.
 */
export async function untilChosen(
  { choices, clock }: ChoiceDeps,
  { sessionID, turn, lookAgain }: WaitingMessage,
  asked: KnownTables,
): Promise<{ readonly known: KnownTables; readonly chosen: string }> {
  const choice = new AbortController();
  turn.partsChosen = () => choice.abort();
  const over = AbortSignal.any([turn.stop.signal, choice.signal]);
  for (let known = asked; ; ) {
    const refused = known.tables.filter(({ state }) => state === 'failed');
    const keys = refused.map(choiceKey);
    if (turn.stop.signal.aborted || choices.chose(sessionID, keys)) return { known, chosen: PARTS_CHOSEN_BEFORE };
    turn.status = {
      stage: 'refused',
      tables: refused.map((table) => ({ title: table.title, why: refusalWords(table) })),
    };
    await pause(LOOK_AGAIN_MS, over, clock);
    const seen = over.aborted ? null : await lookAgain(over);
    // The choice holds for the tables that the person was shown.
    if (choice.signal.aborted) {
      choices.remember(sessionID, keys);
      return { known, chosen: PARTS_CHOSEN };
    }
    known = seen ?? known;
  }
}

const choiceKey = ({ partsKey, fileIds }: ThreadTable) => partsKey ?? fileIds.join(',');
