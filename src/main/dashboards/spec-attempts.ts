import type { ArtifactAttempt } from '../../dashboard-spec/artifact-receipt.ts';
import { pointLines, SPEC_ATTEMPTS_SPENT, SPEC_NOT_ACCEPTED } from '../../dashboard-spec/refusal-phrases.ts';
import { createRecentMap } from '../../shared/recent-map.ts';

const SPEC_ATTEMPTS = 3;

const CARD_NOT_COUNTED = 'This refusal used up no attempt for this dashboard; a repeat without reading the card will.';
const STOP_HERE =
  'Do not call show_artifact again for this dashboard in this turn. The person already sees what went wrong, with buttons to try again or to pick another model. Say in one short sentence that the dashboard could not be built this time; do not repeat these points and do not suggest another model yourself.';

/** The model can mend what was refused. */
export interface SpecRefusal {
  readonly error: string;
  readonly reasons: readonly string[];
  /** Those of chart types that the model should have read. */
  readonly cards?: readonly string[];
}

/** What became of the calls about one dashboard in one turn. */
interface Tries {
  readonly attempts: readonly ArtifactAttempt[];
  /** Refused one after another. */
  readonly streak: number;
  /** Already named to the model. */
  readonly cards: readonly string[];
}

const NONE: Tries = { attempts: [], streak: 0, cards: [] };

/** Counts refused dashboards, so that the model stops in time. Each `dashboard` is one of one turn. */
export function createSpecAttempts() {
  const turns = createRecentMap<string, Tries>();

  return {
    /** Gives the refusal as the model should read it. */
    refused(dashboard: string, { error, reasons, cards = [] }: SpecRefusal): string {
      const known = turns.get(dashboard) ?? NONE;
      const isFirstAsking = cards.length > 0 && !cards.some((card) => known.cards.includes(card));
      const streak = isFirstAsking ? known.streak : known.streak + 1;
      turns.set(dashboard, {
        attempts: [...known.attempts, { reasons }],
        streak,
        cards: [...new Set([...known.cards, ...cards])],
      });
      return isFirstAsking ? `${error}\n${CARD_NOT_COUNTED}` : attemptText(error, reasons, streak);
    },

    /** Gives what was refused on the way. */
    shown(dashboard: string): readonly ArtifactAttempt[] {
      const { attempts } = turns.get(dashboard) ?? NONE;
      if (attempts.length > 0) turns.set(dashboard, { ...NONE, attempts });
      return attempts;
    },
  };
}

function attemptText(error: string, reasons: readonly string[], streak: number): string {
  if (streak < SPEC_ATTEMPTS) {
    return `${error}\nThis was attempt ${streak} of ${SPEC_ATTEMPTS} for this dashboard in this turn. Fix it yourself and call show_artifact again now: do not ask the person and do not suggest another model.`;
  }
  return [
    `${SPEC_NOT_ACCEPTED}, nothing was shown. It was refused ${streak} times in a row in this turn: the ${SPEC_ATTEMPTS_SPENT}, so stop here:`,
    ...pointLines(reasons),
    STOP_HERE,
  ].join('\n');
}
