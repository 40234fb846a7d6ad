/** The engine can't reach the model and tries again. */
export interface TurnTrouble {
  readonly attempt: number;
  /** As the engine says it. */
  readonly reason: string;
  /** Until the next attempt. */
  readonly waitMs?: number;
}
