/** What a document shows of itself on its tab. */
export interface DocumentSign {
  readonly origin: string;
  readonly title: string;
  readonly icon: string | null;
}

export type DocumentNews =
  | { readonly kind: 'sign'; readonly sign: DocumentSign }
  /** It wanted what a browser without a window can't do: by the names of the web's Permissions API, where that has one. */
  | { readonly kind: 'refused'; readonly what: string };
