/*
 * An error that carries a sign-in failure code beside its message, for callers to branch on.
 */
import type { SignInFailure } from '../../shared/session-state.ts';

export class SignInError extends Error {
  readonly failure: SignInFailure;

  constructor(failure: SignInFailure, message: string) {
    super(message);
    this.name = 'SignInError';
    this.failure = failure;
  }
}
