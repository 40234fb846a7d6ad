/** What came of saving something into a file of the person's choice. */
export type SaveOutcome =
  | { readonly state: 'saved'; readonly path: string }
  | { readonly state: 'cancelled' }
  /** The reason is for the person, where it is something that they can mend. */
  | { readonly state: 'failed'; readonly reason?: string | undefined };

export type FolderPick =
  | { readonly kind: 'picked'; readonly path: string }
  | { readonly kind: 'cancelled' }
  | { readonly kind: 'unavailable'; readonly detail: string };
