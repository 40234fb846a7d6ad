/** In the order in which a note shows them. */
export const RELEASE_GROUPS = ['new', 'improved', 'fixed'] as const;
export type ReleaseGroupKind = (typeof RELEASE_GROUPS)[number];

export const RELEASE_GROUP_TITLE: Readonly<Record<ReleaseGroupKind, string>> = {
  new: 'Новое',
  improved: 'Улучшено',
  fixed: 'Исправлено',
};

export interface ReleaseNote {
  readonly version: string;
  /** Such as "2026-12-31". */
  readonly date: string;
  readonly groups: readonly { readonly kind: ReleaseGroupKind; readonly items: readonly string[] }[];
}
