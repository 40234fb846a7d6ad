/** What becomes of a path that somebody names, once every link and spelling in it is seen through. */
export type ResolvedPath =
  | { readonly kind: 'real'; readonly path: string }
  /** `followed`: a local spelling, such as a mapped drive, leads there. */
  | { readonly kind: 'network'; readonly path: string; readonly followed: boolean }
  | { readonly kind: 'unverifiable' }
  /** A whole disk of another machine. */
  | { readonly kind: 'admin-share' };

export const UNVERIFIABLE = { kind: 'unverifiable' } as const;
