import { APPLICATION_GONE } from './token-refusals.ts';

export const SIGNED_OUT = 'The person has signed out of Orvanta';

/** Why the application ended the engine in the middle of an answer, as the answer's own error tells it. */
export const CUT_OFF_ERRORS = { 'signed-out': SIGNED_OUT, ended: APPLICATION_GONE } as const;
export type CutOffCause = keyof typeof CUT_OFF_ERRORS;
