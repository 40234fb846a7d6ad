/*
 * Draws three buttons for one decision, of which the current one is pressed. A click marks its
 * button as busy until `onPick` settles. The pressed state comes from `current` alone, so a choice
 * shows only once the parent passes it down.
 */
import Ban from 'lucide-react/icons/ban';
import CircleCheck from 'lucide-react/icons/circle-check';
import Hand from 'lucide-react/icons/hand';
import { useState } from 'react';
import type { ToolDecision } from '../../../contract/connectors.ts';

/**
 * Each row holds the decision, its words, its icon and the colour it takes when pressed. The
 * buttons appear in this order.
 */
const DECISIONS = [
  ['allow', 'Разрешать всегда', CircleCheck, 'aria-pressed:text-positive'],
  ['ask', 'Спрашивать', Hand, 'aria-pressed:text-attention'],
  ['block', 'Запретить', Ban, 'aria-pressed:text-destructive'],
] as const satisfies readonly (readonly [ToolDecision, string, typeof Ban, string])[];

interface ChoiceProps {
  /**
   * With `mixed` no button is pressed, and the border is dashed.
   */
  readonly current: ToolDecision | 'mixed';
  /** What is decided about. */
  readonly label: string;
  /** The administrator wants each call asked about. */
  readonly locked: boolean;
  /** Settles once it is kept, or isn't. */
  readonly onPick: (decision: ToolDecision) => Promise<void>;
}

/** What the agent may do by itself. */
export function Choice({ current, label, locked, onPick }: ChoiceProps) {
  const [saving, setSaving] = useState<ToolDecision | null>(null);
  const pick = async (decision: ToolDecision) => {
    setSaving(decision);
    await onPick(decision);
    // Clears only its own mark. If `allow` is picked and then `block`, the end of `allow` leaves
    // `block` busy. `onPick` has to resolve after a failure too, or the mark would stay.
    setSaving((latest) => (latest === decision ? null : latest));
  };
  return (
    <div
      className={`flex shrink-0 gap-0.5 rounded-control border p-0.5 ${current === 'mixed' ? 'border-dashed border-field-border' : 'border-border'}`}
    >
      {DECISIONS.map(([decision, words, Icon, look]) => {
        // The lock closes `allow` alone; asking and blocking remain open. `aria-disabled` doesn't
        // stop clicks, so the click handler checks this as well.
        const isLocked = locked && decision === 'allow';
        return (
          <button
            key={decision}
            type="button"
            aria-pressed={decision === current}
            aria-disabled={isLocked || undefined}
            aria-busy={decision === saving || undefined}
            aria-label={`${label}: ${words}`}
            title={isLocked ? `${words} — недоступно: администратор велел спрашивать` : words}
            onClick={() => !isLocked && void pick(decision)}
            className={`flex size-7 items-center justify-center rounded-[0.4rem] text-muted-foreground transition-colors hover:text-foreground aria-busy:animate-pulse aria-busy:bg-muted aria-pressed:bg-muted ${look} ${isLocked ? 'cursor-not-allowed opacity-40' : ''}`}
          >
            <Icon aria-hidden="true" size={16} />
          </button>
        );
      })}
    </div>
  );
}
