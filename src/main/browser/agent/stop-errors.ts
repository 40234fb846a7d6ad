import type { WebDialog } from '../../../platform/web/web-pages.ts';
import { unlessAborted } from '../../time/clock.ts';

/** Whoever asked for the call doesn't want it any more. */
export class CallStopped extends Error {
  constructor() {
    super('The browser call was stopped');
    this.name = 'CallStopped';
  }
}

export class PersonTookOver extends Error {
  constructor() {
    super('The person took over the tab');
    this.name = 'PersonTookOver';
  }
}

export class TabClosed extends Error {
  constructor() {
    super('The tab was closed during the browser call');
    this.name = 'TabClosed';
  }
}

export type PageQuestion = Pick<WebDialog, 'kind' | 'message'>;

/** The page asks its person something, and answers nobody else until they have answered. */
export class PageDialogOpen extends Error {
  readonly question: PageQuestion;

  constructor(question: PageQuestion) {
    super('A dialog of the page waits for the person');
    this.name = 'PageDialogOpen';
    this.question = question;
  }
}

const REASONS = [PersonTookOver, TabClosed, PageDialogOpen] as const;

/** Why work under this signal has ended. */
export function stopOf({ reason }: AbortSignal): Error {
  return REASONS.some((kind) => reason instanceof kind) ? (reason as Error) : new CallStopped();
}

/** For a call that brings none. */
export const NOT_STOPPED: AbortSignal = new AbortController().signal;

export function throwIfStopped(signal: AbortSignal | undefined): void {
  if (signal?.aborted) throw stopOf(signal);
}

/** The work's own end, or the stop if that comes first: nobody hears what becomes of the work then. */
export async function unlessStopped<Result>(work: Promise<Result>, signal: AbortSignal): Promise<Result> {
  try {
    return await unlessAborted(signal, work);
  } catch (error) {
    throwIfStopped(signal);
    throw error;
  }
}
