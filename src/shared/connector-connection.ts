/** What came of connecting an outside service: `code` is the server's own or one of the way there. */
export type ConnectionStart =
  { readonly ok: true; readonly expiresAt: string | null } | { readonly ok: false; readonly code: string };

export type ConnectionDrop = { readonly ok: true } | { readonly ok: false; readonly code: string };

export type KeySubmission =
  /** The key works, but grants little. */
  { readonly ok: true; readonly warning: 'limited_access' | null } | { readonly ok: false; readonly code: string };

export interface ConnectorKeys {
  readonly id: string;
  readonly values: Readonly<Record<string, string>>;
}
