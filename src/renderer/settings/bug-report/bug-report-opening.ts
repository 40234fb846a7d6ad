import { createObservable, useSelected } from '../../state/observable.ts';

interface BugReportOpening {
  readonly open: boolean;
  /** What a failing screen has told of its failure. */
  readonly errorContext: string | null;
}

const opening = createObservable<BugReportOpening>({ open: false, errorContext: null });

/** The person has something to tell of the program. */
export const openBugReport = (errorContext: string | null = null) => opening.set({ open: true, errorContext });

export const closeBugReport = () => opening.set({ open: false, errorContext: null });

export const useBugReportOpening = (): BugReportOpening => useSelected(opening, (state) => state);
