import type { Refusal, Success } from './result.ts';

/** Where the file that was opened lies on this computer. */
export type OpenedFile =
  | Refusal
  | (Success<string> & {
      /** It is a copy in which the person has worked. The server's version lies beside it, unless it couldn't be had. */
      readonly changed?: 'beside' | 'alone';
    });
