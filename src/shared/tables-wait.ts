/** What a message with tables waits for before it goes to the engine. */
export type TablesWait =
  | { readonly stage: 'prepare' }
  | { readonly stage: 'assemble'; readonly tables: number; readonly parts: number }
  | { readonly stage: 'relate' }
  /** The person chooses whether to work with the parts. */
  | { readonly stage: 'refused'; readonly tables: readonly { readonly title: string; readonly why: string }[] };
