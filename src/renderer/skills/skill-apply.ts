import { createListeners } from '../../platform/listeners.ts';
import type { Result } from '../../shared/result.ts';
import { turnActivity } from '../engine/turn-activity.ts';
import { toast } from '../kit/toast-store.ts';
import { bridge, refusalOf } from '../page-bridge.ts';

/** Whoever switches several skills in a row has the engine started anew only once. */
const SKILL_APPLY_COALESCE_MS = 1000;

interface SkillApplyDeps {
  apply(): Promise<Result<null>>;
  /** An answer is being written, which a new start of the engine would cut off. */
  busy(): boolean;
  onApplied(): void;
  onFailure(reason: string): void;
  onStateChange?(): void;
}

export interface SkillApplyScheduler {
  request(): void;
  /** Something that was asked for hasn't been applied yet. */
  updating(): boolean;
  /** No answer is being written any more. */
  engineFree(): void;
}

/** Lets the engine work with the choice of skills: one application at a time, once nobody chooses on and no turn runs. */
export function createSkillApplyScheduler(deps: SkillApplyDeps): SkillApplyScheduler {
  const { apply, busy, onApplied, onFailure, onStateChange } = deps;
  let pending = false;
  let inFlight = false;
  let window: ReturnType<typeof setTimeout> | null = null;

  const run = async () => {
    pending = false;
    inFlight = true;
    onStateChange?.();
    const outcome = await apply().catch(refusalOf);
    inFlight = false;
    if (outcome.ok) onApplied();
    else onFailure(outcome.reason);
    if (pending) openWindow();
    onStateChange?.();
  };
  const openWindow = () => {
    if (window) clearTimeout(window);
    window = setTimeout(() => {
      window = null;
      if (!busy()) void run();
    }, SKILL_APPLY_COALESCE_MS);
  };

  return {
    request() {
      pending = true;
      if (!inFlight) openWindow();
      onStateChange?.();
    },
    updating: () => pending || inFlight,
    engineFree() {
      if (pending && !inFlight && !window) void run();
    },
  };
}

const applied = createListeners();
const updatingChanged = createListeners();
let own: SkillApplyScheduler | null = null;

/** The page's own, from the first choice on. */
function ensureScheduler(): SkillApplyScheduler {
  if (own) return own;
  own = createSkillApplyScheduler({
    apply: () => bridge().chat.applySkills(),
    busy: () => turnActivity().busy(),
    onApplied: applied.tell,
    onFailure(reason) {
      bridge().log.record({ level: 'warn', message: `Skills could not be applied: ${reason}`, fields: {} });
      toast({
        variant: 'destructive',
        title: 'Навыки не обновились',
        description: 'Не удалось связаться с сервером. Ваш выбор сохранён и вступит в силу, когда связь восстановится.',
      });
    },
    onStateChange: updatingChanged.tell,
  });
  turnActivity().onIdle(own.engineFree);
  return own;
}

/** Asks for the engine to take up what the person has switched on and off. */
export function requestSkillApply(): void {
  ensureScheduler().request();
}

export const skillsUpdating = (): boolean => own?.updating() ?? false;

export const onSkillsApplied = applied.add;
export const onSkillsUpdatingChange = updatingChanged.add;
