import { limitRunning } from '../../../shared/limit-running.ts';
import type { StartRoad } from './start-road.ts';

interface ReprovisioningDeps {
  readonly disposal: AbortSignal;
  readonly road: Pick<StartRoad, 'settled' | 'restart'>;
  isRunning(): boolean;
  untilIdle(): Promise<void>;
  provisionSkills(): Promise<void>;
}

/**
 * Makes the engine take up what has changed: it reads skills and models only when it starts. The running turns end first.
 * `stillNeeded` is asked when the turn comes: somebody before may have brought the change already.
 */
export type Reprovision = (stillNeeded: () => boolean) => Promise<void>;

export function reprovisioning(deps: ReprovisioningDeps): Reprovision {
  const { disposal, road } = deps;
  const inTurn = limitRunning(1);
  const apply = async (stillNeeded: () => boolean) => {
    await road.settled();
    if (disposal.aborted || !stillNeeded()) return;
    if (!deps.isRunning()) return deps.provisionSkills();
    await deps.untilIdle();
    if (!disposal.aborted) await road.restart();
  };
  return async (stillNeeded) => {
    disposal.throwIfAborted();
    await inTurn(() => apply(stillNeeded));
  };
}
