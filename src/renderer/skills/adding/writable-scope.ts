/** A shelf beside their own that the person may put skills on. */
export type WritableScope =
  | { readonly kind: 'group'; readonly groupId: string; readonly label: string }
  | { readonly kind: 'box'; readonly label: string };

/** Where whoever adds skills has come from. */
export interface Preselected {
  readonly scopeKey: string;
  readonly folderId: string;
}
