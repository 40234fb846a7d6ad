/** Where a newer version of the program stands. */
export type UpdateState =
  | { readonly phase: 'none' }
  | { readonly phase: 'downloading'; readonly version: string; readonly percent: number }
  | {
      readonly phase: 'ready';
      readonly version: string;
      /** By the program itself, or by the person from a link. */
      readonly delivery: 'install' | 'link';
      /** The installation begins once no turn runs. */
      readonly waiting: boolean;
    };

export type UpdateOutcome = { readonly ok: true } | { readonly ok: false; readonly message: string };
