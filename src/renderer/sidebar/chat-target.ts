import type { LocalSession } from '../../shared/chat-session.ts';

/** A chat that the person picks from a list. */
export type ChatTarget =
  | { readonly kind: 'local'; readonly session: LocalSession }
  /** It is not on this device. */
  | { readonly kind: 'remote'; readonly id: string; readonly title: string | null };
