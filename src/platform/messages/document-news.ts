/** What a document shows of itself on its tab. */
export interface DocumentSign {
  readonly origin: string;
  readonly title: string;
  readonly icon: string | null;
}

export type DocumentNews =
  | { readonly kind: 'sign'; readonly sign: DocumentSign }
  /** It wanted to start a program. */
  | { readonly kind: 'program' };
