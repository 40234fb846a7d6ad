/** The one line under an answer that says what is going on, and afterwards how it went. */
export interface StatusLineState {
  readonly kind: 'working' | 'awaiting' | 'silent' | 'worried' | 'stopped' | 'failed' | 'done';
  readonly label: string;
  readonly mark: 'animated' | 'frozen' | 'dim' | 'static';
  /** The time that the answer has taken so far stands beside it. */
  readonly timer: boolean;
  readonly wraps?: true;
}
