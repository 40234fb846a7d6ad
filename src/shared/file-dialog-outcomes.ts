/** What came of saving something into a file of the person's choice. */
export type SaveOutcome =
  { readonly state: 'saved'; readonly path: string } | { readonly state: 'cancelled' } | { readonly state: 'failed' };

export type FolderPick =
  | { readonly kind: 'picked'; readonly path: string }
  | { readonly kind: 'cancelled' }
  | { readonly kind: 'unavailable'; readonly detail: string };
