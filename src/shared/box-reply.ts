/** What came of a request to the organisation's server: trouble on the way is a value, never an exception. */
export type BoxReply =
  | { readonly outcome: 'response'; readonly status: number; readonly body: unknown }
  | { readonly outcome: 'unreachable' }
  | { readonly outcome: 'no_session' };
