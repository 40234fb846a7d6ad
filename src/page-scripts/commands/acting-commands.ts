// `spirit.clock` waits for a caller.
import type { CursorStep } from '../../shared/cursor-step.ts';
import type { PageCommand } from './page-command.ts';

type Plain<Answer> = PageCommand<Record<never, never>, Answer>;

/** What stands in a page while the agent acts there. */
export interface ActingCommands {
  /** Until "act.end" the cursor asks for real input. "absent": the page has no cursor. */
  readonly 'act.begin': Plain<'ok' | 'absent'>;
  readonly 'act.end': Plain<'ok'>;
  /** The real input asked for under this number will not come. */
  readonly 'native.failed': PageCommand<{ readonly id: number }, 'ok'>;
  readonly blur: Plain<'ok'>;
  /** Outlines what was left to the person. */
  readonly markSkipped: PageCommand<{ readonly ids: readonly string[]; readonly why: string }, 'ok'>;
  /** The first click of these steps that would send a form. */
  readonly sends: PageCommand<
    { readonly steps: readonly CursorStep[] },
    { readonly i: number; readonly name: string } | null
  >;
  readonly 'spirit.clock': Plain<{ readonly now: number; readonly t0: number | null }>;
  /** Which page a tab shows, also where a site changes pages without loading. */
  readonly pageKey: Plain<{ readonly url: string; readonly title: string; readonly head: string }>;
}
